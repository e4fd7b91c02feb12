import QtQuick
import Pellar.Themes

// One thing that is looked at, and what was found.
Item {
    id: line

    required property var row
    readonly property bool isWaiting: !row.isRunning && !row.isDone
    readonly property string found: isWaiting ? "Waiting" : row.isRunning ? "Checking…" : row.found || "Done"

    implicitHeight: 18
    Accessible.role: Accessible.ListItem
    Accessible.name: row.title
    Accessible.description: found

    Loader {
        anchors { left: parent.left; verticalCenter: parent.verticalCenter }
        width: 14
        height: 14
        active: line.row.isRunning
        asynchronous: true // the first picture doesn't wait for the kit
        source: "../Kit/Spinner.qml"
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
        text: line.found
        color: Qt.alpha(Theme.ink, line.isWaiting ? 0.4 : 0.6)
    }
}
