import QtQuick
import Pellar.Kit
import Pellar.Made
import Pellar.Themes

// A made sound: one line that plays it.
Rectangle {
    id: view

    required property string file
    required property string name
    required property MadeFileActions actions

    function toggle() { player.toggle() }

    implicitHeight: 44
    radius: 8
    color: Theme.primary(0.05)

    Player { id: player; file: view.file }
    MadeDrag { actions: view.actions }
    Press {
        id: button
        x: 10
        anchors.verticalCenter: parent.verticalCenter
        corner: 15
        text: (player.isPlaying ? "Pause " : "Play ") + view.name
        help: player.isPlaying ? "Pause" : "Play"
        scale: isUnderPointer ? 1.06 : 1
        onClicked: player.toggle()
        contentItem: Item {
            implicitWidth: 30
            implicitHeight: 30
            Symbol { anchors.centerIn: parent; name: player.isPlaying ? "pause.fill" : "play.fill"; size: 12; weight: Font.DemiBold; color: Theme.inkOnAccent }
        }
        background: Rectangle { radius: 15; color: button.isUnderPointer ? Qt.lighter(Theme.accent, 1.1) : Theme.accent }
        Behavior on scale { Spring { response: Motion.small } }
    }
    Words {
        anchors { left: button.right; leftMargin: 10; right: parent.right; rightMargin: 10; verticalCenter: parent.verticalCenter }
        text: player.trouble || view.name
        elide: Text.ElideMiddle
        font { family: Theme.monospaced; pixelSize: 12 }
    }
}
