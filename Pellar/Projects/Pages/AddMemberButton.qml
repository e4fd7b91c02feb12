import QtQuick
import Pellar.Kit
import Pellar.Themes

// Asks for the form that puts somebody on a project.
Press {
    id: button

    text: "Add Member"
    help: "Add agents, humans and teams to the project"
    corner: 7
    contentItem: Item {
        implicitWidth: face.implicitWidth + 22
        implicitHeight: 26
        Row {
            id: face
            anchors.centerIn: parent
            spacing: 5
            Symbol { anchors.verticalCenter: parent.verticalCenter; name: "plus"; size: 11; weight: Font.Bold; color: Theme.inkOnAccent }
            Words { text: button.text; font { pixelSize: 12; weight: Font.DemiBold } color: Theme.inkOnAccent }
        }
    }
    background: Rectangle {
        radius: 7
        color: Qt.alpha(Theme.accent, button.isUnderPointer ? 1 : 0.85)
        Behavior on color { Fade { response: Motion.small } }
    }
}
