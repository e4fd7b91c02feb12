import QtQuick
import Pellar.Chat
import Pellar.Kit
import Pellar.Markdown
import Pellar.Themes

// What the user wrote, with the files that went with it.
Rectangle {
    id: message

    property real room // how wide it may become
    property string text
    property var files: []
    property string finding
    property int active: -1
    readonly property string beginning: ChatText.beginning(text)

    width: content.width + 32
    height: content.height + 22
    radius: 16
    color: Qt.alpha(Theme.accent, Theme.isLight ? 0.15 : 0.22)

    Column {
        id: content
        x: 16
        y: 11
        spacing: 8

        Column {
            anchors.right: parent.right
            spacing: 4
            visible: message.files.length > 0
            Repeater {
                model: message.files
                Rectangle {
                    required property string modelData
                    anchors.right: parent.right
                    width: Math.min(name.implicitWidth + 39, message.room - 32)
                    height: 26
                    radius: 13
                    color: Theme.primary(0.1)
                    FileSymbol { x: 10; anchors.verticalCenter: parent.verticalCenter; file: modelData; size: 12 }
                    Words { id: name; x: 29; width: parent.width - 39; anchors.verticalCenter: parent.verticalCenter; text: modelData.split("/").pop(); font.pixelSize: 12 }
                    Help { text: modelData }
                }
            }
        }
        StyledWords {
            anchors.right: parent.right
            width: Math.min(implicitWidth, message.room - 32)
            visible: message.text !== ""
            drawn: ChatText.message(message.beginning, message.finding, message.active, Theme.values)
        }
        Words {
            visible: message.beginning.length < message.text.length
            text: "This is only its beginning. Copy gives all of it."
            font.pixelSize: 12
            color: Theme.secondary
        }
    }
}
