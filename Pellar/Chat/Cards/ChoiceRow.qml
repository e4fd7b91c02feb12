import QtQuick
import Pellar.Kit
import Pellar.Themes

// One of several things that an agent asks for.
Press {
    id: row

    property var choice
    property bool isKept
    property bool canLeaveOut
    property bool showsAll

    corner: 8
    enabled: canLeaveOut
    opacity: isKept ? 1 : 0.55
    text: choice.title
    isChosen: isKept
    spokenRole: canLeaveOut ? Accessible.CheckBox : Accessible.StaticText
    Accessible.description: canLeaveOut ? (isKept ? "Will be allowed" : "Left out") + ". Leaves it out, or puts it back" : ""

    contentItem: Item {
        implicitHeight: words.height + 16
        Symbol {
            x: 10
            y: 9
            visible: row.canLeaveOut
            name: row.isKept ? "checkmark.square.fill" : "square"
            size: 15
            color: row.isKept ? Theme.accentInk : Theme.secondary
        }
        Column {
            id: words
            x: row.canLeaveOut ? 34 : 10
            y: 8
            width: parent.width - x - 10
            spacing: 3
            Words {
                width: parent.width
                text: row.choice.title
                wrapMode: Text.Wrap
                font { weight: Font.Medium; strikeout: !row.isKept }
            }
            Words {
                width: parent.width
                visible: text !== ""
                text: row.choice.detail
                wrapMode: Text.Wrap
                maximumLineCount: row.showsAll ? 100000 : 2
                elide: Text.ElideRight
                font.pixelSize: 12
                color: Theme.secondary
            }
        }
    }
    background: Box { radius: 8; fill: Theme.paper; line: Theme.primary(0.07) }
}
