import QtQuick
import Pellar.Kit
import Pellar.Themes

// One thing in the lists of a profile: a thread, a file, a routine, a task. It is a button when `isButton` is set.
Press {
    id: row

    required property string symbol
    property string detail
    property bool isButton
    property alias file: drag.file // one that the row stands for can be dragged out of the program

    width: parent ? parent.width : implicitWidth
    corner: 8
    help: isButton ? "Open this thread in a tab" : text
    focusPolicy: isButton ? Qt.TabFocus : Qt.NoFocus
    spokenRole: isButton ? Accessible.Button : Accessible.StaticText
    Accessible.name: detail === "" ? text : text + ", " + detail

    DraggableFile { id: drag }

    contentItem: Item {
        implicitWidth: 10 + 18 + 10 + title.implicitWidth + 12 + end.implicitWidth + 10
        implicitHeight: 34
        Symbol {
            x: 10 + (18 - width) / 2
            anchors.verticalCenter: parent.verticalCenter
            name: row.symbol
            size: 12
            color: Theme.accentInk
        }
        Words {
            id: title
            x: 38
            width: Math.min(implicitWidth, parent.width - x - 10 - (end.text === "" ? 0 : 12 + end.width))
            anchors.verticalCenter: parent.verticalCenter
            text: row.text
            font.pixelSize: 13
        }
        Words {
            id: end
            anchors { right: parent.right; rightMargin: 10; verticalCenter: parent.verticalCenter }
            width: Math.min(implicitWidth, (parent.width - 60) / 2)
            text: row.detail
            font.pixelSize: Theme.caption
            color: Theme.secondary
        }
    }
    background: Rectangle {
        radius: 8
        color: Qt.alpha(Theme.accent, row.isUnderPointer && row.isButton ? 0.14 : 0)
    }
}
