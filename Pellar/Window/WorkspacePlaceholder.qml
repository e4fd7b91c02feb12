import QtQuick
import Pellar.Themes
import Pellar.Window

// Stands for a place that has no page yet.
Column {
    id: page

    required property int place

    spacing: 14
    Symbol { anchors.horizontalCenter: parent.horizontalCenter; name: WorkspacePlaces.symbol(page.place); size: 44; weight: Font.Light; color: Theme.tertiary }
    Words { anchors.horizontalCenter: parent.horizontalCenter; text: WorkspacePlaces.title(page.place); font { pixelSize: 26; weight: Font.DemiBold } }
    Words { anchors.horizontalCenter: parent.horizontalCenter; text: WorkspacePlaces.title(page.place) + " will go here."; color: Theme.secondary }
}
