import QtQuick
import Pellar.Kit
import Pellar.Library
import Pellar.Window

// What the agents can use: plug-ins, and what was found out before.
Item {
    id: tools

    required property WorkspaceState window
    readonly property Toolbox toolbox: window.toolbox

    SubtabStrip {
        id: strip
        y: 8
        width: parent.width
        leading: 10
        tabs: [Toolbox.Plugins, Toolbox.Knowledge]
        title: page => ["Plugins", "Knowledge"][page]
        selection: tools.toolbox.page
        onChose: page => tools.toolbox.page = page
    }
    Item {
        anchors { top: strip.bottom; bottom: parent.bottom; left: parent.left; right: parent.right }
        SidebarPlugins { anchors.fill: parent; visible: tools.toolbox.page === Toolbox.Plugins; toolbox: tools.toolbox }
        SidebarKnowledge { anchors.fill: parent; visible: tools.toolbox.page === Toolbox.Knowledge; toolbox: tools.toolbox }
    }
}
