import QtQuick
import Pellar.App
import Pellar.Kit
import Pellar.Themes

// What the program looks at while it starts, on a card.
Item {
    id: view

    required property Launch launch

    implicitWidth: 430
    implicitHeight: content.implicitHeight + 72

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

    Column {
        id: content
        anchors { fill: parent; margins: 36 }
        spacing: 20

        Item {
            width: parent.width
            height: 200
            Image {
                anchors.centerIn: parent
                sourceSize { width: 150; height: 150 }
                source: "qrc:/Pellar/Shared/Pellar.svg"
            }
        }
        Words {
            anchors.horizontalCenter: parent.horizontalCenter
            text: "Running Pellar Boot Sequence"
            font { pixelSize: 11; weight: Font.Medium }
            color: Theme.secondary
        }
        Column {
            width: parent.width
            spacing: 12
            Bar {
                width: parent.width
                value: view.launch.progress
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
                CheckRow { width: content.width }
            }
        }
    }

    component Bar: Rectangle {
        id: bar
        property real value
        implicitHeight: 6
        radius: 3
        color: Theme.primary(0.12)
        Accessible.role: Accessible.ProgressBar
        Accessible.description: Math.floor(value * 100) + " percent"
        Behavior on value { NumberAnimation { duration: 100 } }
        Plate {
            width: parent.width * Math.max(0, Math.min(1, bar.value))
            height: parent.height
            radius: 3
            fill: Theme.chosen
        }
    }
    component CheckRow: Item {
        id: line
        required property var row
        readonly property bool isWaiting: !row.isRunning && !row.isDone
        readonly property string state: isWaiting ? "Waiting" : row.isRunning ? "Checking…" : row.found || "Done"
        implicitHeight: 18
        Accessible.role: Accessible.ListItem
        Accessible.name: row.title
        Accessible.description: state
        Spinner {
            anchors { left: parent.left; verticalCenter: parent.verticalCenter }
            visible: line.row.isRunning
            size: 14
        }
        Symbol {
            anchors { left: parent.left; verticalCenter: parent.verticalCenter }
            visible: !line.row.isRunning
            name: line.isWaiting ? "circle" : "checkmark.circle.fill"
            color: line.isWaiting ? Qt.alpha(Theme.ink, 0.25) : Theme.green
        }
        Words {
            anchors { left: parent.left; leftMargin: 26; verticalCenter: parent.verticalCenter }
            text: line.row.title
            color: Qt.alpha(Theme.ink, line.isWaiting ? 0.5 : 0.85)
        }
        Words {
            anchors { right: parent.right; verticalCenter: parent.verticalCenter }
            width: Math.min(implicitWidth, parent.width / 2)
            text: line.state
            color: Qt.alpha(Theme.ink, line.isWaiting ? 0.4 : 0.6)
        }
    }
}
