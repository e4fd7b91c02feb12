import QtQuick
import Pellar.Kit
import Pellar.Themes

// A card that offers a provider. What is put into it is its mark.
Press {
    id: box

    property string note
    property bool isReady
    default property alias mark: mark.data
    readonly property bool isLit: isUnderPointer && enabled

    corner: 14
    implicitHeight: 138
    scale: isLit && !Motion.isReduced ? 1.03 : 1
    Behavior on scale { Spring { response: Motion.small } }
    Accessible.name: text + ", " + note

    contentItem: Item {
        Column {
            anchors.centerIn: parent
            width: parent.width - 20
            spacing: 10
            Item {
                anchors.horizontalCenter: parent.horizontalCenter
                width: 38
                height: 40
                Item {
                    id: mark
                    width: 38
                    height: 38
                    opacity: box.isLit ? 0.95 : 0.8
                    Behavior on opacity { Fade { response: Motion.small } }
                }
            }
            Words {
                width: parent.width
                horizontalAlignment: Text.AlignHCenter
                text: box.text
                font { pixelSize: 15; weight: Font.DemiBold }
                fontSizeMode: Text.HorizontalFit
                minimumPixelSize: 12
            }
            Row {
                anchors.horizontalCenter: parent.horizontalCenter
                spacing: 4
                Symbol {
                    anchors.verticalCenter: parent.verticalCenter
                    visible: box.isReady
                    name: "checkmark.circle.fill"
                    size: Theme.caption
                    color: Theme.green
                }
                Words { text: box.note; font.pixelSize: Theme.caption; color: Theme.secondary }
            }
        }
    }
    background: Box {
        radius: 14
        fill: Theme.primary(0.05)
        line: Theme.primary(0.14)
        Plate {
            anchors.fill: parent
            opacity: box.isLit ? 1 : 0
            radius: 14
            fill: Qt.alpha(Theme.accent, Theme.isLight ? 0.11 : 0.21)
            line: Qt.alpha(Theme.accent, 0.8)
            shadow: Qt.alpha(Theme.accent, 0.22)
            shadowRadius: 14
            shadowY: 6
            Behavior on opacity { Fade { response: Motion.small } }
        }
    }
}
