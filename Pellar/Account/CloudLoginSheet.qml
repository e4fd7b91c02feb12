import QtQuick
import Pellar.Account
import Pellar.Kit
import Pellar.Themes

// Lets the user sign in, and closes as soon as they are.
SidebarSurface {
    id: sheet

    property var account: CloudAccount
    readonly property bool isSignedIn: account.signedIn

    signal closed()

    onIsSignedInChanged: if (isSignedIn) closed()
    radius: 14
    width: 432
    height: column.height
    Accessible.role: Accessible.Dialog
    Accessible.name: "Pellar Cloud"

    Column {
        id: column
        width: parent.width
        Item {
            width: parent.width
            height: 48
            CloudLoginTitle { x: 18; anchors.verticalCenter: parent.verticalCenter; account: sheet.account }
            PanelCloseButton { anchors { right: parent.right; rightMargin: 14; verticalCenter: parent.verticalCenter } onClicked: sheet.closed() }
        }
        Rectangle { width: parent.width; height: 1; color: Theme.primary(0.14) }
        Item {
            width: parent.width
            height: form.height + 40
            CloudLoginForm { id: form; x: 20; y: 20; width: parent.width - 40; account: sheet.account }
        }
    }
}
