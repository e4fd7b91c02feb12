import QtQuick
import QtQuick.Shapes
import Pellar.Themes

// Lies over a chat while something is dragged over it, and says what would come of dropping it.
Item {
    id: highlight

    required property bool isAccepted
    required property string words
    property real radius

    readonly property color tint: isAccepted ? Theme.accent : Theme.red

    Accessible.role: Accessible.StaticText
    Accessible.name: words

    Rectangle { anchors.fill: parent; radius: highlight.radius; color: Qt.alpha(highlight.tint, highlight.isAccepted ? 0.12 : 0.1) }
    Shape {
        anchors { fill: parent; margins: 1.5 }
        ShapePath {
            strokeColor: highlight.tint
            strokeWidth: 3
            strokeStyle: highlight.isAccepted ? ShapePath.DashLine : ShapePath.SolidLine
            dashPattern: [3, 2] // in widths of the line
            fillColor: "transparent"
            capStyle: ShapePath.FlatCap
            joinStyle: ShapePath.MiterJoin
            PathSvg {
                readonly property real r: Math.max(highlight.radius - 1.5, 0)
                readonly property real across: highlight.width - 3 - 2 * r
                readonly property real down: highlight.height - 3 - 2 * r
                path: `M${r},0 h${across} a${r},${r} 0 0 1 ${r},${r} v${down} a${r},${r} 0 0 1 -${r},${r} h-${across} a${r},${r} 0 0 1 -${r},-${r} v-${down} a${r},${r} 0 0 1 ${r},-${r} z`
            }
        }
    }
    Column {
        anchors.centerIn: parent
        width: parent.width - 48
        spacing: 12

        Plate {
            anchors.horizontalCenter: parent.horizontalCenter
            width: 72
            height: 72
            radius: 36
            fill: highlight.tint
            shadow: Qt.alpha(highlight.tint, 0.4)
            shadowRadius: 12
            shadowY: 4
            Symbol { anchors.centerIn: parent; name: highlight.isAccepted ? "plus" : "xmark"; size: 30; weight: Font.DemiBold; color: Theme.inkOn(highlight.tint) }
        }
        Rectangle {
            anchors.horizontalCenter: parent.horizontalCenter
            width: said.width + 32
            height: Math.max(said.height, 34)
            radius: 17
            color: Qt.alpha(Theme.bar.top, 0.9)
            Words {
                id: said
                anchors.centerIn: parent
                width: Math.min(implicitWidth, highlight.width - 80)
                text: highlight.words
                font { pixelSize: 15; weight: Font.DemiBold }
                horizontalAlignment: Text.AlignHCenter
                wrapMode: Text.Wrap
            }
        }
    }
}
