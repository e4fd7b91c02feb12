import QtQuick
import Pellar.Kit
import Pellar.Settings
import Pellar.Shared
import Pellar.Themes
import Pellar.Updates

// The settings that are often changed.
Item {
    id: panel

    property string page: "General"

    signal asked(var summon)

    SubtabStrip {
        id: strip
        y: 8
        width: parent.width
        tabs: ["General", "AIs", "Appearance", "Update"]
        selection: panel.page
        onChose: page => panel.page = page
    }
    ScrollArea {
        anchors { fill: parent; topMargin: strip.y + strip.height }
        Column {
            x: 14
            width: parent.width - 28
            topPadding: 14
            bottomPadding: 14
            Loader { width: parent.width; sourceComponent: ({ General: general, AIs: ais, Appearance: appearance, Update: update })[panel.page] }
        }
    }

    Component { id: general; GeneralSettings { } }
    Component { id: appearance; AppearanceSettings { } }
    Component { id: update; UpdateSettings { } }
    Component {
        id: ais
        Column {
            spacing: 10
            SettingNote {
                font.pixelSize: Theme.callout
                text: "The AIs Pellar uses, and the providers' API keys, are set in the main window, under AIs in its toolbar."
            }
            PushButton { text: "Open AI Settings"; onClicked: panel.asked(Summons.models()) }
        }
    }
}
