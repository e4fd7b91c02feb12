import QtQuick
import Pellar.Kit
import Pellar.Settings
import Pellar.Updates

// One page of the settings, by the title of its tab. Each is made anew when it is chosen, and when another workspace is entered.
ScrollArea {
    id: panel

    required property string page
    required property var workspace

    onPageChanged: contentY = 0

    Column {
        x: 18
        topPadding: 18
        bottomPadding: 18
        Repeater {
            model: [{ page: panel.page, workspace: panel.workspace }]
            delegate: Loader {
                id: shown
                required property var modelData
                width: Math.min(panel.width - 36, modelData.page === "Permissions" ? Infinity : 460)
                sourceComponent: ({ Appearance: appearance, Permissions: permissions, Update: update, Testing: testing })[modelData.page] || general
                Component { id: general; GeneralSettings { } }
                Component { id: appearance; AppearanceSettings { } }
                Component { id: permissions; PermissionsSettings { workspace: shown.modelData.workspace } }
                Component { id: update; UpdateSettings { } }
                Component { id: testing; TestingSettings { } }
            }
        }
    }
}
