import QtQuick
import Pellar.Themes

// A row with a picture, a title and a line about it. The picture is what is put into it: 30 pixels wide, with corners of 7. It is a
// button when `isButton` is set.
Press {
    id: row

    property string detail
    property bool isButton
    property alias file: drag.file // one that the row stands for can be dragged out of the program
    default property alias look: look.data

    width: parent ? parent.width : implicitWidth
    z: visualFocus ? 1 : 0 // the next row would cover the ring
    corner: 9
    hoverEnabled: isButton
    focusPolicy: isButton ? Qt.TabFocus : Qt.NoFocus
    spokenRole: isButton ? Accessible.Button : Accessible.StaticText
    Accessible.name: detail === "" ? text : text + ", " + detail

    DraggableFile { id: drag }

    contentItem: Item {
        implicitWidth: 54 + words.implicitWidth
        implicitHeight: 44
        Rectangle {
            id: look
            x: 8
            anchors.verticalCenter: parent.verticalCenter
            width: 30
            height: 30
            radius: 7
            color: Theme.primary(0.06)
        }
        Column {
            id: words
            x: 48
            width: parent.width - x - 14
            anchors.verticalCenter: parent.verticalCenter
            spacing: 1
            Words { width: parent.width; text: row.text; font.weight: Font.Medium; color: Qt.alpha(Theme.ink, 0.8) }
            Words {
                width: parent.width
                visible: text !== ""
                text: row.detail
                font.pixelSize: Theme.caption
                color: Theme.secondary
            }
        }
    }
    background: Rectangle {
        radius: 9
        color: Theme.primary(row.isUnderPointer ? 0.06 : 0)
        Behavior on color { Fade { response: Motion.small } }
    }
}
