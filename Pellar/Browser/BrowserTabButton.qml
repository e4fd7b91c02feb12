import QtQuick
import Pellar.Browser
import Pellar.Kit
import Pellar.Themes

// One tab in the row.
Press {
    id: button

    required property BrowserTab tab
    property real most // how wide the title may be; 0: there is none

    signal closed()

    help: tab.name
    spokenRole: Accessible.PageTab
    corner: 8

    contentItem: Item {
        implicitWidth: Math.max(50, face.width + 16)
        implicitHeight: 28
        Row {
            id: face
            x: 8
            height: parent.height
            spacing: 6
            Item {
                width: 14
                height: parent.height
                Spinner { anchors.centerIn: parent; visible: button.tab.isLoading; size: 12 }
                Image {
                    id: picture
                    anchors.centerIn: parent
                    width: 14
                    height: 14
                    visible: !button.tab.isLoading && status === Image.Ready
                    source: button.tab.icon
                    fillMode: Image.PreserveAspectFit
                    mipmap: true
                }
                Symbol { anchors.centerIn: parent; visible: !button.tab.isLoading && !picture.visible; name: "globe"; size: 10.5; color: Theme.secondary }
            }
            Words {
                anchors.verticalCenter: parent.verticalCenter
                visible: button.most > 0
                width: Math.min(implicitWidth, button.most - face.spacing)
                text: button.tab.name
                font { pixelSize: 12; weight: button.isChosen ? Font.Medium : Font.Normal }
                Accessible.ignored: true
            }
            Press {
                anchors.verticalCenter: parent.verticalCenter
                help: "Close this tab (" + Wording.commandKey + "W)"
                Accessible.name: "Close " + button.tab.name
                corner: 7
                onClicked: button.closed()
                contentItem: Item {
                    implicitWidth: 14
                    implicitHeight: 14
                    Symbol { anchors.centerIn: parent; name: "xmark"; size: 7.5; weight: Font.Bold; color: Theme.secondary }
                }
                background: Rectangle { radius: 7; color: Theme.primary(button.isUnderPointer ? 0.12 : 0) }
            }
        }
    }
    background: Item {
        clip: true
        Rectangle {
            width: parent.width
            height: parent.height + 8 // its lower corners are square
            radius: 8
            color: Theme.primary(button.isChosen ? 0.07 : button.isUnderPointer ? 0.035 : 0)
            Behavior on color { Fade { response: Motion.small } }
        }
    }
}
