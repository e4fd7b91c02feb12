import QtQuick
import Pellar.Kit
import Pellar.Settings
import Pellar.Themes

// A theme to choose, as a small picture of itself.
Press {
    id: swatch

    required property var theme

    help: theme.name
    spokenRole: Accessible.RadioButton
    corner: 9
    ring: Theme.ink // the chosen one has a line in the accent
    contentItem: Item {
        implicitHeight: 52
        Column {
            anchors.centerIn: parent
            spacing: 5
            Plate { anchors.horizontalCenter: parent.horizontalCenter; width: 14; height: 14; radius: 7; fill: swatch.theme.chosen }
            Words {
                text: swatch.theme.name
                font { pixelSize: 11; weight: Font.DemiBold }
                color: swatch.theme.isLight ? Qt.rgba(0, 0, 0, 0.8) : Qt.rgba(1, 1, 1, 0.92)
            }
        }
    }
    background: ThemeGround {
        theme: swatch.theme
        Rectangle {
            anchors.fill: parent
            radius: 9
            color: "transparent"
            border { width: swatch.isChosen ? 2 : 1; color: swatch.isChosen ? Theme.accent : swatch.theme.rim.colour }
        }
    }
}
