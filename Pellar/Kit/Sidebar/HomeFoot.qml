import QtQuick
import Pellar.Themes

// Names the program and this computer, and leads to the settings.
SidebarFoot {
    id: foot

    required property string version
    required property string build // may be empty
    required property string versionAndBuild
    required property string machine

    help: "Settings: " + machine
    Accessible.name: "Pellar version " + version + (build === "" ? "" : ", build " + build) + ", on " + machine + ". Settings"

    Symbol { id: computer; anchors.verticalCenter: parent.verticalCenter; name: "desktopcomputer"; size: 19 }
    Column {
        anchors { left: computer.right; leftMargin: 9; right: gear.left; rightMargin: 4; verticalCenter: parent.verticalCenter }
        spacing: 2
        Words { width: parent.width; text: "Pellar (v. " + foot.versionAndBuild + ")" }
        Words { width: parent.width; text: foot.machine; font.pixelSize: Theme.caption; color: Theme.secondary }
    }
    Symbol {
        id: gear
        anchors { right: parent.right; verticalCenter: parent.verticalCenter }
        name: "gearshape"
        size: 13
        color: Theme.primary(foot.isUnderPointer ? 0.9 : 0.55)
        Behavior on color { Fade { response: Motion.small } }
    }
}
