import QtQuick
import Pellar.Account
import Pellar.Kit
import Pellar.Themes

// The name of the service, and whether something is under way there.
Row {
    property var account: CloudAccount

    spacing: 9
    Symbol { anchors.verticalCenter: parent.verticalCenter; name: "cloud.fill"; size: 15; color: Theme.accentInk }
    Words { anchors.verticalCenter: parent.verticalCenter; text: "Pellar Cloud"; font { pixelSize: 15; weight: Font.DemiBold } }
    Spinner { anchors.verticalCenter: parent.verticalCenter; visible: parent.account.busy }
}
