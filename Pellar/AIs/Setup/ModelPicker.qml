import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Pellar.AIs
import Pellar.Kit
import Pellar.Themes

// Lets the user choose the model that new work uses, among those that a provider lists for the key.
FormPanel {
    id: picker

    required property string provider
    required property ModelShelf shelf

    signal done()

    width: 640
    title: "Select a Model from " + provider
    symbol: "list.bullet.rectangle"
    action: "Choose and Continue"
    canAct: choice.picked !== undefined
    trouble: choice.trouble
    onAct: choice.choose()

    ModelPickerDesk {
        id: choice
        shelf: picker.shelf
        provider: picker.provider
        onChosen: picker.done()
        Component.onCompleted: ask(false)
    }
    Loader {
        width: parent.width
        height: 400
        sourceComponent: choice.isListed ? list : choice.failure !== "" ? failed : asking
    }

    Component {
        id: asking
        Item {
            Column {
                anchors.centerIn: parent
                spacing: 10
                Spinner { anchors.horizontalCenter: parent.horizontalCenter }
                Words { text: "Asking " + picker.provider + " for its models…"; font.pixelSize: Theme.caption; color: Theme.secondary }
            }
        }
    }
    Component {
        id: failed
        Notice {
            symbol: "exclamationmark.triangle"
            title: picker.provider + "'s Models Couldn't Be Listed"
            words: choice.failure
            PanelTextButton { text: "Try Again"; onClicked: choice.ask(true) }
        }
    }
    Component {
        id: list
        ColumnLayout {
            id: column
            readonly property var widths: ({ released: 96, context: 84 })
            readonly property var columns: choice.orders.filter(order => order !== "name")

            spacing: 0
            RowLayout {
                Layout.fillHeight: false
                Layout.bottomMargin: 12
                spacing: 10
                Field {
                    Layout.fillWidth: true
                    placeholderText: "Search " + picker.provider + "'s models"
                    text: choice.wanted
                    onTextChanged: choice.wanted = text
                    Component.onCompleted: forceActiveFocus()
                }
                Words {
                    text: choice.wanted.trim() !== "" ? choice.found + " of " + choice.offered : Wording.counted(choice.offered, "model")
                    font.pixelSize: Theme.caption
                    color: Theme.secondary
                }
                PanelIconButton { symbol: "arrow.clockwise"; help: "Ask " + picker.provider + " for its models again"; onClicked: choice.ask(true) }
            }
            RowLayout {
                Layout.leftMargin: 34
                Layout.rightMargin: 10
                Layout.fillHeight: false
                Layout.preferredHeight: 26
                spacing: 0
                Heading { order: "name"; title: "Model" }
                Item { Layout.fillWidth: true }
                Repeater {
                    model: column.columns
                    delegate: Item {
                        required property string modelData
                        Layout.preferredWidth: column.widths[modelData]
                        Layout.fillHeight: true
                        Heading {
                            anchors { right: parent.right; verticalCenter: parent.verticalCenter }
                            order: parent.modelData
                            title: order === "released" ? "Released" : "Context"
                        }
                    }
                }
            }
            Rule { }
            ListView {
                id: models
                Layout.fillWidth: true
                Layout.fillHeight: true
                visible: choice.found > 0
                clip: true
                topMargin: 6
                bottomMargin: 6
                spacing: 2
                boundsBehavior: Flickable.StopAtBounds
                T.ScrollBar.vertical: ScrollBar { }
                model: choice.rows
                FingerDrag { }
                RowKeys { view: models }
                delegate: PickRow {
                    required property var row
                    width: ListView.view.width
                    name: row.name
                    detail: row.id === row.name ? "" : row.id
                    columns: column.columns.map(order => ({ text: choice[order](row), width: column.widths[order] }))
                    isChosen: choice.picked !== undefined && choice.picked.id === row.id
                    onClicked: choice.pick(row)
                    onDoubleClicked: {
                        choice.pick(row)
                        choice.choose()
                    }
                }
            }
            Words {
                Layout.fillWidth: true
                Layout.fillHeight: true
                Layout.margins: 24
                visible: choice.found === 0
                horizontalAlignment: Text.AlignHCenter
                text: choice.offered > 0 ? "No model has that in its name." : picker.provider + " listed no models to talk to for this key."
                font.pixelSize: Theme.caption
                color: Theme.secondary
                wrapMode: Text.Wrap
            }
            Rule { }
            Words {
                Layout.fillWidth: true
                Layout.topMargin: 10
                text: choice.picked === undefined ? "Select a model to continue." : "Selected: " + choice.picked.name
                font.pixelSize: Theme.caption
                color: choice.picked === undefined ? Theme.secondary : Theme.ink
                elide: Text.ElideMiddle
            }
        }
    }

    component Rule: Rectangle {
        Layout.fillWidth: true
        implicitHeight: 1
        color: Theme.primary(0.14)
    }
    component Heading: Press {
        id: heading

        property string order
        property string title
        readonly property color ink: Qt.alpha(Theme.ink, isChosen ? 0.9 : 0.7)

        isChosen: choice.order === order
        help: isChosen ? "Turn the order round" : "Put in order by " + title.toLowerCase()
        Accessible.name: "Sort by " + title
        onClicked: choice.sortBy(order)
        contentItem: Row {
            spacing: 3
            Words {
                text: heading.title.toUpperCase()
                font { pixelSize: 10; weight: Font.DemiBold; letterSpacing: 0.8 }
                color: heading.ink
            }
            Symbol {
                anchors.verticalCenter: parent.verticalCenter
                opacity: heading.isChosen ? 1 : 0
                name: (heading.order === "name") !== choice.isReversed ? "chevron.up" : "chevron.down"
                size: 8
                weight: Font.Bold
                color: heading.ink
            }
        }
    }
}
