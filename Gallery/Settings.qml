import QtQuick
import Pellar.Kit
import Pellar.Settings
import Pellar.Themes

// The pages of the settings, as wide as the panel of the toolbar and as narrow as the one of the system tray.
Item {
    width: 1900
    height: 1500

    ThemeBackground { anchors.fill: parent }

    component Page: CardSurface {
        property alias page: settings.page
        ToolbarSettings { id: settings; anchors.fill: parent; workspace: studio }
    }

    Page { x: 10; y: 10; width: 660; height: 440; page: "General" }
    Page { x: 10; y: 460; width: 660; height: 700; page: "Appearance" }
    Page { x: 680; y: 10; width: 660; height: 980; page: "Permissions" }
    Page { x: 680; y: 1000; width: 660; height: 490; page: "Testing" }
    Page { x: 1350; y: 10; width: 340; height: 780; page: "Appearance" }
    Page { x: 1350; y: 800; width: 340; height: 690; page: "Permissions" }
    Page { x: 10; y: 1170; width: 340; height: 320; page: "General" }
    Page { x: 360; y: 1170; width: 310; height: 320; page: "Update" }
}
