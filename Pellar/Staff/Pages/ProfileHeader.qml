import QtQuick
import Pellar.Shared
import Pellar.Themes

// The top of a profile: who it is, in a picture, words and facts. What is put into it stands at the right.
//   ProfileHeader { picture: Component { AgentPicture { … } } name: …; role: …; description: …; facts: [{ symbol: "at", words: "ada" }] }
Item {
    id: header

    property Component picture
    property string name
    property string role
    property string description
    property var facts: [] // each may have a `help`
    default property alias actions: actions.data
    readonly property bool isNarrow: actions.x - look.width - 58 < 240 // then the words stand below what is at the right

    width: parent ? parent.width : implicitWidth
    implicitHeight: Math.ceil(Math.max(84, column.y + column.height, actions.childrenRect.height))

    Loader { id: look; x: 22; sourceComponent: header.picture }
    Column {
        id: column
        anchors { left: look.right; leftMargin: 18; right: header.isNarrow ? parent.right : actions.left; rightMargin: header.isNarrow ? 22 : 18 }
        y: header.isNarrow && actions.height > 0 ? actions.height + 10 : 0
        spacing: 6

        readonly property real wide: header.width - x - 22 // for what stands below the buttons

        Words { width: parent.width; text: header.name; font { pixelSize: 26; weight: Font.DemiBold } wrapMode: Text.Wrap; Accessible.role: Accessible.Heading; Accessible.name: text }
        Words {
            width: parent.width
            visible: text !== ""
            text: header.role
            font { pixelSize: 14; weight: Font.Medium }
            color: Theme.secondary
            wrapMode: Text.Wrap
        }
        Words {
            width: column.y + y < actions.height ? column.width : column.wide
            topPadding: 2
            visible: text !== ""
            text: header.description
            color: Theme.primary(0.8)
            wrapMode: Text.Wrap
            lineHeight: 1.15
        }
        Flow {
            width: column.y + y < actions.height ? column.width : column.wide
            topPadding: 6
            spacing: 8
            Repeater {
                model: header.facts
                delegate: ProfileChip {
                    required property var modelData
                    width: parent ? Math.min(implicitWidth, parent.width) : implicitWidth
                    symbol: modelData.symbol
                    text: modelData.words
                    help: modelData.help ?? ""
                }
            }
        }
    }
    Item {
        id: actions
        anchors { right: parent.right; rightMargin: 22 }
        width: childrenRect.width
        height: childrenRect.height
    }
}
