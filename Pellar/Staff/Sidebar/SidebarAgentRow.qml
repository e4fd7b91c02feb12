import QtQuick
import Pellar.Kit
import Pellar.Shared
import Pellar.Themes

// An agent in a sidebar's list. It can be dragged to where agents are wanted: it comes as its mention.
SidebarRecordRow {
    id: row

    required property var agent

    text: agent.name
    detail: agent.role || "@" + agent.handle
    picture: AgentPicture { agent: row.agent; side: 30 }

    Drag.dragType: Drag.Automatic
    Drag.supportedActions: Qt.CopyAction
    Drag.mimeData: ({ "text/plain": "@" + agent.handle })

    MouseArea {
        id: hand
        anchors.fill: parent
        preventStealing: true // else the list would scroll
        drag.target: ghost
        onPressed: {
            ghost.active = true
            ghost.item.grabToImage(picture => {
                row.Drag.imageSource = picture.url
                ghost.active = false
            })
        }
        onClicked: row.clicked()
        onDoubleClicked: {} // counts as one click here, too
        drag.onActiveChanged: row.Drag.active = drag.active // until the drop
    }
    // What hangs at the pointer.
    Loader {
        id: ghost
        visible: false
        active: false
        sourceComponent: Rectangle {
            width: name.x + name.width + 10
            height: 36
            radius: 9
            color: Theme.glass.bottom
            AgentPicture { x: 10; anchors.verticalCenter: parent.verticalCenter; agent: row.agent; side: 24 }
            Words { id: name; x: 42; width: Math.min(implicitWidth, 200); anchors.verticalCenter: parent.verticalCenter; text: row.agent.name; font.weight: Font.Medium }
        }
    }
}
