import QtQuick
import Pellar.Account
import Pellar.Kit
import Pellar.Themes

// Tells who is signed in to the hosted service, and leads there.
SidebarFoot {
    id: foot

    property var account: CloudAccount
    readonly property string label: account.profile?.handle ? "@" + account.profile.handle
        : account.page === CloudAccount.Handle ? "Choose a handle" : "Sign in or sign up"

    help: account.signedIn ? "Pellar Cloud settings" : "Sign in to Pellar Cloud"
    Accessible.name: "Pellar Cloud. " + label

    Symbol { id: cloud; width: 27; anchors.verticalCenter: parent.verticalCenter; name: "cloud"; size: 19 }
    Column {
        anchors { left: cloud.right; leftMargin: 9; right: badge.left; rightMargin: 4; verticalCenter: parent.verticalCenter }
        spacing: 2
        Words { width: parent.width; text: "Pellar Cloud" }
        Words { width: parent.width; text: foot.label; font.pixelSize: Theme.caption; color: Theme.secondary }
    }
    Plate {
        id: badge
        anchors { right: parent.right; verticalCenter: parent.verticalCenter }
        width: 24
        height: 24
        radius: 12
        fill: Theme.chosen
        line: Qt.rgba(1, 1, 1, foot.isUnderPointer ? 0.35 : 0.18)
        brightness: foot.isUnderPointer ? 0.08 : 0
        Behavior on brightness { Fade { response: Motion.small } }
        Symbol { anchors.centerIn: parent; name: "arrow.right"; size: 11; weight: Font.Bold; color: Theme.inkOnChosen }
    }
}
