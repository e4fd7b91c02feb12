import QtQuick
import Pellar.Kit
import Pellar.Themes

// Copies a text, and says so for a moment.
Press {
    id: button

    property string words // what a click copies
    property bool hasTitle
    property color ink: Theme.ink
    readonly property bool isCopied: moment.running

    text: isCopied ? "Copied" : "Copy"
    help: "Copy"
    onClicked: {
        Clipboard.copy(words)
        moment.restart()
        news.active = true
        news.item.say(() => "Copied")
    }
    Timer { id: moment; interval: 1500 }
    Loader { id: news; active: false; sourceComponent: Announcement { } }

    contentItem: Item {
        implicitWidth: button.hasTitle ? face.implicitWidth + 14 : 24
        implicitHeight: 24
        Row {
            id: face
            anchors.centerIn: parent
            spacing: 5
            Symbol {
                anchors.verticalCenter: parent.verticalCenter
                name: button.isCopied ? "checkmark" : "square.on.square"
                size: button.font.pixelSize
                color: button.ink
            }
            Words { anchors.verticalCenter: parent.verticalCenter; visible: button.hasTitle; text: button.text; font: button.font; color: button.ink }
        }
    }
    background: Rectangle {
        radius: 6
        color: Qt.alpha(button.ink, button.isUnderPointer ? 0.12 : 0)
        Behavior on color { Fade { response: Motion.small } }
    }
}
