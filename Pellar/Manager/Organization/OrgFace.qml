import QtQuick
import Pellar.Manager
import Pellar.Shared
import Pellar.Themes

// The picture and the name of somebody in the chart.
Item {
    id: face

    required property var node // an OrgNode
    property int side: 30
    property real strength: 0.85

    implicitHeight: 44

    Loader {
        id: picture
        anchors.verticalCenter: parent.verticalCenter
        width: face.side
        height: face.side
        sourceComponent: face.node.agent ? agent : face.node.team ? team : face.node.person ? person : nobody
    }
    Component { id: agent; AgentPicture { agent: face.node.agent; side: face.side } }
    Component { id: team; TeamPicture { team: face.node.team; side: face.side } }
    Component { id: person; PersonPicture { person: face.node.person; side: face.side } }
    Component {
        id: nobody
        Rectangle {
            radius: height / 2
            color: Qt.alpha(Theme.ink, 0.08)
            Symbol { anchors.centerIn: parent; name: face.node.symbol; size: face.side * 0.42; weight: Font.Medium; color: Theme.secondary }
        }
    }
    Column {
        anchors { left: picture.right; leftMargin: 10; right: parent.right; verticalCenter: parent.verticalCenter }
        spacing: 1
        Words { width: parent.width; text: face.node.title; font.weight: Font.Medium; color: Qt.alpha(Theme.ink, face.strength) }
        Words { width: parent.width; visible: text !== ""; text: face.node.detail; font.pixelSize: Theme.caption; color: Theme.secondary }
    }
}
