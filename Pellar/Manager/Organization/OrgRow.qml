import QtQuick
import Pellar.Kit
import Pellar.Manager
import Pellar.Themes

// Somebody in the chart. In the tree, lines lead there.
Press {
    id: button

    required property var node // an OrgNode
    property var at // its OrgPlace in the tree
    readonly property int depth: at?.depth ?? 0

    corner: 10
    text: node.title
    Accessible.name: node.detail === "" ? node.title : node.title + ", " + node.detail
    contentItem: Item {
        implicitHeight: 44
        Branches {
            x: 14
            width: button.depth * 28
            height: parent.height
            visible: button.depth > 0
            carriesOn: button.at?.carriesOn ?? []
            isLast: button.at?.isLast ?? true
            line: Qt.alpha(Theme.ink, 0.22)
        }
        OrgFace { x: 8 + 28 * button.depth; width: parent.width - x - 14; height: parent.height; node: button.node; strength: button.isChosen ? 0.95 : 0.85 }
    }
    background: OrgGround { isChosen: button.isChosen; isUnderPointer: button.isUnderPointer; opacity: isChosen || isUnderPointer ? 1 : 0 }
}
