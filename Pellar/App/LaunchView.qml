import QtQuick
import Pellar.App
import Pellar.Themes

// What the program looks at while it starts, on a card in the middle.
Item {
    id: view

    required property Launch launch

    Item {
        anchors { centerIn: parent; verticalCenterOffset: -5 }
        width: 430
        height: content.implicitHeight + 72
        scale: Math.min(1, (view.height - 48) / height)

        Plate {
            anchors.fill: parent
            radius: 16
            fill: Theme.glass
            shadow: Qt.rgba(0, 0, 0, Theme.isLight ? 0 : 0.3)
            shadowRadius: 8
            shadowY: 3
        }
        LaunchGlow {
            anchors.fill: parent
            radius: 16
            colours: Theme.isLight ? [Qt.rgba(1, 1, 1, 0.55), Qt.alpha(Theme.accent, 0.05), Qt.alpha(Theme.accent, 0.22)]
                                   : [Qt.alpha(Theme.accent, 0.24), Qt.alpha(Theme.accent, 0.07), Qt.rgba(0, 0, 0, 0.18)]
        }
        Plate {
            anchors.fill: parent
            radius: 16
            innerLine: Theme.bevelLine
            line: Theme.ramp(Qt.alpha(Theme.chosen.top, 0.6), Qt.alpha(Theme.chosen.bottom, 0.6))
        }

        LaunchArt { y: -78 }

        Column {
            id: content
            anchors { fill: parent; margins: 36 }
            spacing: 20

            Item { width: parent.width; height: 200 } // for the picture
            Words {
                anchors.horizontalCenter: parent.horizontalCenter
                text: "Running Pellar Boot Sequence"
                font { pixelSize: 11; weight: Font.Medium }
                color: Theme.secondary
            }
            Column {
                width: parent.width
                spacing: 12
                LaunchBar {
                    width: parent.width
                    done: view.launch.progress
                    Accessible.name: view.launch.status
                }
                Words {
                    anchors.horizontalCenter: parent.horizontalCenter
                    text: view.launch.status
                    color: Qt.alpha(Theme.ink, 0.7)
                }
            }
            Column {
                width: parent.width
                spacing: 8
                Repeater {
                    model: view.launch.checks
                    LaunchRow { width: content.width }
                }
            }
        }
    }
}
