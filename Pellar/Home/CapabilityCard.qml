import QtQuick
import Pellar.Home
import Pellar.Kit
import Pellar.Themes

// A ready start in the grid.
Press {
    id: card

    required property var capability

    corner: 12
    text: capability.title
    Accessible.name: capability.title + ": " + capability.summary

    contentItem: Item {
        implicitHeight: art.height + words.height
        Item {
            id: art
            width: parent.width
            height: width / 1.5
            clip: true
            CapabilityPicture {
                anchors.fill: parent
                radius: 12
                flatEdges: Qt.BottomEdge
                capability: card.capability.id
                scale: card.isUnderPointer ? 1.03 : 1
                Behavior on scale { Spring { response: Motion.small } }
            }
        }
        Column {
            id: words
            anchors.top: art.bottom
            width: parent.width
            padding: 10
            leftPadding: 12
            rightPadding: 12
            spacing: 3
            Words { width: parent.width - 24; text: card.text; font { pixelSize: 14; weight: Font.DemiBold } }
            Words {
                width: parent.width - 24
                height: 30
                text: card.capability.summary
                font.pixelSize: 11
                color: Theme.secondary
                wrapMode: Text.Wrap
                maximumLineCount: 2
                elide: Text.ElideRight
            }
        }
    }
    background: Rectangle { radius: 12; color: Theme.primary(0.05) }
    Rectangle {
        anchors.fill: parent
        radius: 12
        color: "transparent"
        border.color: card.isUnderPointer ? Theme.accent : Theme.primary(0.14)
        Behavior on border.color { Fade { response: Motion.small } }
    }
}
