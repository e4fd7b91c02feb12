import QtQuick
import Pellar.Themes

// The store isn't open yet.
Item {
    Column {
        anchors.centerIn: parent
        spacing: 10
        Symbol { anchors.horizontalCenter: parent.horizontalCenter; name: "cart.fill"; size: 30; color: Theme.tertiary }
        Words { anchors.horizontalCenter: parent.horizontalCenter; text: "Store"; font { pixelSize: 17; weight: Font.DemiBold } }
        Rectangle {
            anchors.horizontalCenter: parent.horizontalCenter
            width: badge.implicitWidth + 16
            height: badge.implicitHeight + 6
            radius: height / 2
            color: Theme.primary(0.08)
            Words {
                id: badge
                anchors.centerIn: parent
                text: "COMING SOON"
                font { pixelSize: 10; weight: Font.DemiBold; letterSpacing: 0.6 }
                color: Theme.secondary
            }
        }
        Words {
            width: 260
            horizontalAlignment: Text.AlignHCenter
            text: "A place to get more for Pellar: agents, skills, blueprints and connectors made by others."
            font.pixelSize: Theme.callout
            color: Theme.secondary
            wrapMode: Text.Wrap
        }
    }
}
