import QtQuick
import QtQuick.Templates as T
import Pellar.Chat
import Pellar.Kit
import Pellar.Themes

// The list that stands above a message that begins with "/", and beside it what the lit row is about.
Item {
    id: view

    required property SlashChoice choice
    readonly property string lit: choice.count > 0 ? [choice.litItem.name, choice.litItem.detail].filter(words => words).join(", ") : ""

    signal chosen()

    implicitHeight: list.height
    visible: opacity > 0
    opacity: choice.count > 0 ? 1 : 0
    Behavior on opacity { Fade { response: Motion.small } }
    onLitChanged: if (lit !== "") news.say(() => lit) // the keyboard stays in the message

    Announcement { id: news }
    CardSurface {
        id: list
        width: 236
        height: Math.min(rows.count, 8) * 36 + 10

        ListView {
            FingerDrag { }
            id: rows
            property point pointer // a row that scrolls under a resting pointer isn't pointed at
            anchors { fill: parent; leftMargin: 6; rightMargin: 6 }
            topMargin: 6
            bottomMargin: 6
            spacing: 2
            clip: true
            boundsBehavior: Flickable.StopAtBounds
            T.ScrollBar.vertical: ScrollBar { }
            model: view.choice.items
            delegate: Rectangle {
                id: item
                required property var row
                required property int index
                readonly property bool isLit: index === view.choice.lit

                width: rows.width
                height: 34
                radius: 8
                color: Theme.primary(isLit ? 0.12 : 0)
                Accessible.role: Accessible.Button
                Accessible.name: row.name
                Accessible.selected: isLit
                Accessible.onPressAction: area.choose()

                Symbol {
                    x: 10 + (18 - width) / 2
                    anchors.verticalCenter: parent.verticalCenter
                    name: item.row.symbol
                    size: 12.5
                    color: Theme.secondary
                }
                Words {
                    anchors { left: parent.left; right: parent.right; leftMargin: 37; rightMargin: 10; verticalCenter: parent.verticalCenter }
                    text: item.row.name
                    font.pixelSize: 13
                }
                MouseArea {
                    id: area
                    function choose() {
                        view.choice.point(item.index)
                        view.chosen()
                    }
                    function look() {
                        const at = mapToItem(null, mouseX, mouseY)
                        if (at !== rows.pointer)
                            view.choice.point(item.index)
                        rows.pointer = at
                    }
                    anchors.fill: parent
                    hoverEnabled: true
                    onPositionChanged: look()
                    onClicked: choose()
                }
            }
            Connections {
                target: view.choice
                function onLitChanged() { rows.positionViewAtIndex(view.choice.lit, ListView.Contain) }
            }
        }
    }
    CardSurface {
        x: 244
        anchors.bottom: list.bottom
        width: 280
        height: about.height + 24
        radius: 12
        visible: view.width >= x + width && view.choice.litItem.detail !== ""

        Column {
            id: about
            x: 12
            y: 12
            width: parent.width - 24
            spacing: 8
            Words {
                width: parent.width
                text: view.choice.litItem.detail
                font.pixelSize: 12
                lineHeight: 1.12
                wrapMode: Text.Wrap
                maximumLineCount: 9
                elide: Text.ElideRight
            }
            Column {
                width: parent.width
                spacing: 3
                Words { text: "EXAMPLE"; font { pixelSize: 9; weight: Font.DemiBold; letterSpacing: 0.7 } color: Theme.tertiary }
                Words {
                    width: parent.width
                    text: view.choice.litItem.example
                    font { family: Theme.monospaced; pixelSize: 11 }
                    color: Theme.secondary
                    wrapMode: Text.Wrap
                }
            }
        }
    }
}
