import QtQuick
import Pellar.Themes

// Holds a part of a window that comes in from an edge. While it is out of its place, neither mouse nor keyboard reaches it; what it
// holds stays as it is. Its place in the layout never moves.
//   Entering { edge: Qt.LeftEdge; distance: 290; isIn: window.hasSides; Sidebar { anchors.fill: parent } }
Item {
    id: entering

    property int edge // 0: it only fades
    property bool isIn
    property real distance
    property int response: Motion.content
    property real way: isIn ? 0 : 1 // how far it stands off its place
    default property alias part: part.data

    Behavior on way { Fade { response: Motion.isReduced ? 300 : entering.response } }

    Item {
        id: part
        readonly property real off: Motion.isReduced ? 0 : entering.way * entering.distance
        x: entering.edge === Qt.LeftEdge ? -off : entering.edge === Qt.RightEdge ? off : 0
        y: entering.edge === Qt.TopEdge ? -off : entering.edge === Qt.BottomEdge ? off : 0
        width: parent.width
        height: parent.height
        opacity: 1 - entering.way
        visible: opacity > 0
        enabled: entering.isIn
    }
}
