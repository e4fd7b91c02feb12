import QtQuick
import Pellar.Account
import Pellar.Kit
import Pellar.Themes

// Where a member finds the management of the account, and the computers that are signed in.
Column {
    id: settings

    required property var account

    width: parent ? parent.width : implicitWidth
    spacing: 12

    component Rule: Rectangle { width: parent ? parent.width : 0; height: 1; color: Theme.primary(0.14) }

    Rule { }
    Words { text: "Sign-in & security"; font.weight: Font.DemiBold }
    Repeater {
        model: (settings.account.customer ? [] : [
            { title: "Sign-in methods", symbol: "person.badge.key", page: CloudAccount.Methods },
            { title: "Change sign-in email", symbol: "envelope", page: CloudAccount.SignInAddress },
            { title: "Change contact email", symbol: "at", page: CloudAccount.ContactAddress }
        ]).concat({ title: "Get a recovery code", symbol: "key", page: CloudAccount.Issue })
        delegate: Press {
            id: row
            required property var modelData
            width: settings.width
            text: modelData.title
            onClicked: settings.account.open(modelData.page)
            contentItem: Item {
                implicitHeight: 22
                Symbol { id: symbol; width: 20; anchors.verticalCenter: parent.verticalCenter; name: row.modelData.symbol; color: Theme.secondary }
                Words { x: symbol.width + 8; anchors.verticalCenter: parent.verticalCenter; text: row.text }
                Symbol {
                    anchors { right: parent.right; verticalCenter: parent.verticalCenter }
                    name: "chevron.right"
                    size: Theme.caption
                    color: Theme.secondary
                }
            }
        }
    }
    PushButton {
        visible: settings.account.customer
        text: settings.account.devices ? "Refresh Sessions" : "View Active Sessions"
        isLarge: true
        onClicked: settings.account.listDevices()
    }
    Repeater {
        model: settings.account.customer && settings.account.devices || []
        delegate: Column {
            required property var modelData
            spacing: 2
            Words { text: parent.modelData.current ? "This " + Wording.machine : parent.modelData.deviceLabel }
            Words {
                visible: text !== ""
                text: settings.account.lastActive(parent.modelData.lastActivityAt)
                font.pixelSize: Theme.caption
                color: Theme.secondary
            }
        }
    }
    Words {
        width: parent.width
        visible: settings.account.customer && settings.account.devices !== undefined && settings.account.hasMoreDevices
        text: "Showing up to 25 sessions. Sign Out Other Sessions covers every other device."
        font.pixelSize: Theme.caption
        wrapMode: Text.Wrap
    }
    Rule { }
    PanelTextButton { text: "Delete Account…"; isDestructive: true; onClicked: settings.account.open(CloudAccount.Deletion) }
}
