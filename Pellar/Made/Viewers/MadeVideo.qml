import QtQuick
import Pellar.Kit
import Pellar.Made
import Pellar.Themes

// A made film with what it takes to play it.
Item {
    id: view

    required property string file
    required property string name
    property real most: 380 // its greatest height
    property bool isCentered
    property var revision // another value looks whether the file has changed

    function toggle() { player.toggle() }

    onRevisionChanged: player.look()
    implicitHeight: Math.min(most, width * 9 / 16)

    Rectangle {
        id: screen
        x: view.isCentered ? Math.round((parent.width - width) / 2) : 0
        width: Math.min(parent.width, parent.height * 16 / 9)
        height: parent.height
        radius: 8
        color: "black"
        Accessible.role: Accessible.Grouping
        Accessible.name: "Video: " + view.name

        FileLook { anchors.fill: parent; visible: !player.hasPicture && player.trouble === ""; file: view.file; edge: view.most; revision: view.revision }
        Player { id: player; anchors.fill: parent; file: view.file }
        TapHandler { onTapped: player.toggle() }
        Trouble {
            anchors.centerIn: parent
            width: parent.width - 40
            horizontalAlignment: Text.AlignHCenter
            text: player.trouble
            font.pixelSize: 13
            color: "white"
        }
        PlayerControls {
            anchors { left: parent.left; right: parent.right; bottom: parent.bottom; margins: 8 }
            player: player
            opacity: !player.isPlaying || hover.hovered || isFocused ? 1 : 0
            Behavior on opacity { Fade { response: Motion.small } }
        }
        HoverHandler { id: hover }
    }
}
