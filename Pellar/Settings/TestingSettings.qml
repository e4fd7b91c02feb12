import QtQuick
import Pellar.Account
import Pellar.Kit
import Pellar.Settings
import Pellar.Shared
import Pellar.Themes

// Shows parts of the program that are hidden otherwise, and lets keys seem not to work.
Column {
    id: page

    property string picked
    readonly property string provider: keys.saved.includes(picked) ? picked : keys.saved[0] || ""

    spacing: 18

    Loader {
        width: parent.width
        active: CloudAccount.hostedPilot
        visible: active
        sourceComponent: Column {
            spacing: 6
            Toggle {
                text: "Stripe sandbox"
                enabled: CloudAccount.canChangeSandbox
                checked: CloudAccount.hasSession
                onToggled: {
                    CloudAccount.setSandboxEnabled(checked)
                    checked = Qt.binding(() => CloudAccount.hasSession)
                }
            }
            SettingNote { text: "Test subscriptions only. Turning this off disconnects Cloud. Live payments are unavailable in this app." }
            SettingNote {
                visible: !CloudAccount.canChangeSandbox
                text: "Finish signing in or sign out of the test account before changing this setting."
            }
        }
    }
    Repeater {
        model: [
            { key: "showsMarketplace", title: "Show Marketplace in the sidebar",
                detail: "Adds a Marketplace section to the sidebar's Home, above Creations." },
            { key: "showsRemoteServers", title: "Show Remote Servers in the Servers panel",
                detail: "Adds a Remote Servers tab beside Local Servers in the toolbar's Servers panel." },
            { key: "showsFinancesButton", title: "Show Finances in the toolbar",
                detail: "Adds the Finances button to the toolbar, beside Servers and Settings." },
            { key: "showsLocalAI", title: "Show Local AI when choosing a primary AI",
                detail: "Adds the Local AI card beside Remote AI on the screen that asks for a primary AI. Its options are placeholders." },
            { key: "showsLocalModels", title: "Show Local AIs in the AIs panel",
                detail: "Adds a Local AIs tab after Remote AIs in the toolbar's AIs panel. Its page is a placeholder." }
        ]
        delegate: Column {
            id: row
            required property var modelData
            width: parent.width
            spacing: 6
            Toggle { text: row.modelData.title; checked: flag.isOn; onToggled: flag.isOn = checked }
            SettingNote { text: row.modelData.detail }
            PreferenceFlag { id: flag; key: row.modelData.key }
        }
    }
    Column {
        width: parent.width
        spacing: 8
        PretendedKeys { id: keys }
        SettingNote { text: "Pretend a provider's key isn't working"; font { pixelSize: 13; weight: Font.DemiBold } color: Theme.ink }
        Flow {
            width: parent.width
            spacing: 10
            visible: page.provider !== ""
            Chooser {
                width: 220
                name: "Provider"
                listWidth: 220
                options: keys.saved
                title: provider => provider + (keys.pretended.includes(provider) ? " · pretending" : "")
                chosen: page.provider
                onChose: provider => page.picked = provider
            }
            Toggle {
                height: 28
                Accessible.name: "Pretend " + page.provider + "'s key isn't working"
                checked: keys.pretended.includes(page.provider)
                onToggled: keys.pretend(page.provider, checked)
            }
        }
        Flow {
            width: parent.width
            spacing: 8
            visible: page.provider !== ""
            PanelTextButton {
                text: "Pretend All"
                enabled: keys.pretended.length < keys.saved.length
                opacity: enabled ? 1 : 0.5
                onClicked: keys.pretendAll(true)
            }
            PanelTextButton {
                text: "Reset All"
                enabled: keys.pretended.length > 0
                opacity: enabled ? 1 : 0.5
                onClicked: keys.pretendAll(false)
            }
            Words {
                height: 24
                verticalAlignment: Text.AlignVCenter
                visible: keys.pretended.length > 0
                text: keys.pretended.length + " of " + keys.saved.length + " pretending"
                font.pixelSize: Theme.caption
                color: Theme.secondary
            }
        }
        SettingNote {
            text: page.provider === "" ? "No provider's key is saved, so there's none to pretend with."
                : "Treats the chosen provider's key as turned down: the red number on AIs, the box in its panel, and the card in a chat that depends on it. The key itself isn't changed, and works again as soon as this is turned off."
        }
    }
}
