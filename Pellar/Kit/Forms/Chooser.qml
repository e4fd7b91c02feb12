import QtQuick
import Pellar.Themes

// Shows the chosen one of several options and opens a list of all. The owner keeps the choice:
//   Chooser { name: "Order"; options: ["name", "age"]; title: option => …; chosen: list.order; onChose: option => list.order = option }
Press {
    id: chooser

    property var options: []
    property var title: option => String(option)
    property var chosen // undefined while nothing is
    property string placeholder
    property string name
    property string hint // what a screen reader says after the chosen one
    property real listWidth: 180
    property bool isCompact
    readonly property string chosenTitle: chosen === undefined || chosen === null ? "" : title(chosen)
    property Popover list // while it is open

    signal chose(var option)

    corner: 7
    spokenRole: Accessible.ComboBox
    Accessible.name: name
    Accessible.description: (chosenTitle || "None") + (hint === "" ? "" : ". " + hint)
    onClicked: list ? list.close() : openList()
    Keys.onDownPressed: openList()

    function openList() {
        list = lists.createObject(chooser)
        list.open()
    }

    contentItem: Item {
        implicitWidth: words.implicitWidth + (chooser.isCompact ? 5 : 16) + chevron.width + 2 * words.x
        implicitHeight: 28
        Words {
            id: words
            x: chooser.isCompact ? 7 : 10
            width: chevron.x - x - 2
            anchors.verticalCenter: parent.verticalCenter
            text: chooser.chosenTitle || chooser.placeholder
        }
        Symbol {
            id: chevron
            anchors { right: parent.right; rightMargin: words.x - 2; verticalCenter: parent.verticalCenter }
            name: "chevron.up.chevron.down"
            size: 9
            weight: Font.DemiBold
            color: Theme.secondary
        }
    }
    background: Box { fill: Qt.alpha(Theme.ink, chooser.isUnderPointer ? 0.09 : 0.05); line: Qt.alpha(Theme.ink, 0.12) }

    Component {
        id: lists
        Popover {
            id: list
            minimumWidth: chooser.listWidth
            onOpened: {
                const row = rows.itemAt(Math.max(0, chooser.options.findIndex(option => option == chooser.chosen)))
                if (row) // the arrow keys go on from there
                    row.forceActiveFocus(list.loan.isShown ? Qt.TabFocusReason : Qt.PopupFocusReason)
            }
            onAboutToHide: chooser.list = null
            onClosed: destroy()

            RowColumn {
                id: column
                property string typed

                // Letters lead to the next option that begins with them.
                function type(event: var): bool {
                    const isOn = pause.running
                    if (event.text < " " || event.modifiers & ~(Qt.ShiftModifier | Qt.KeypadModifier) || (event.text === " " && !isOn))
                        return false
                    typed = (isOn ? typed : "") + event.text.toLowerCase()
                    pause.restart()
                    const at = chooser.options.findIndex(option => chooser.title(option).toLowerCase().startsWith(typed))
                    rows.itemAt(at)?.forceActiveFocus(Qt.TabFocusReason)
                    return true
                }

                width: {
                    let widest = chooser.listWidth - 12
                    for (let at = 0; at < rows.count; ++at)
                        widest = Math.max(widest, rows.itemAt(at).implicitWidth)
                    return widest
                }
                spacing: 2
                Timer { id: pause; interval: 1000 }
                Repeater {
                    id: rows
                    model: chooser.options
                    delegate: ChooserRow {
                        required property var modelData
                        width: column.width
                        text: chooser.title(modelData)
                        isChosen: modelData == chooser.chosen
                        Keys.onPressed: event => event.accepted = column.type(event)
                        onClicked: {
                            const wasShown = list.loan.isShown
                            list.close()
                            chooser.forceActiveFocus(wasShown ? Qt.TabFocusReason : Qt.PopupFocusReason) // before a choice that asks
                            chooser.chose(modelData)
                        }
                    }
                }
            }
        }
    }
}
