import QtQuick
import Pellar.Kit
import Pellar.Themes

// A card's symbol; it turns while the card's work is under way.
Rectangle {
    id: tile

    property string symbol
    property bool isBusy

    width: 32
    height: 32
    radius: 8
    color: Theme.primary(0.07)

    Symbol { anchors.centerIn: parent; name: tile.symbol; size: 14; weight: Font.Medium; color: Theme.secondary; visible: !tile.isBusy }
    Loader { anchors.centerIn: parent; active: tile.isBusy; sourceComponent: Spinner { } }
}
