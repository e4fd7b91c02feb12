import QtQuick
import Pellar.Kit
import Pellar.Shared
import Pellar.Themes

// The frame of the smaller windows: what is put into it stands on the window's background, above a line that tells whether the computer is
// online and how many agents were at work lately.
Item {
    id: frame

    required property ActiveChats activeChats // of the window's workspace
    readonly property bool isSeen: Window.visibility !== Window.Hidden && Window.visibility !== Window.Minimized
    default property alias content: content.data

    Connection { id: connection }
    Timer { interval: 20000; repeat: true; triggeredOnStart: true; running: frame.isSeen; onTriggered: frame.activeChats.refresh() }

    ThemeBackground { anchors.fill: parent }
    Item { id: content; anchors { fill: parent; leftMargin: 7; rightMargin: 7; topMargin: 7; bottomMargin: 30 } }
    Item {
        anchors { bottom: parent.bottom; left: parent.left; right: parent.right; leftMargin: 14; rightMargin: 14 }
        height: 30

        Plate {
            id: light
            property color shine: connection.isOnline ? Qt.rgba(0.45, 0.92, 0.5, 1) : Qt.rgba(1, 0.48, 0.42, 1)
            property color glow: connection.isOnline ? Qt.rgba(0.1, 0.62, 0.25, 1) : Qt.rgba(0.8, 0.14, 0.14, 1)
            anchors.verticalCenter: parent.verticalCenter
            width: 9
            height: 9
            radius: 4.5
            fill: Theme.ramp(shine, glow)
            line: Theme.ramp(Qt.rgba(0, 0, 0, 0.18), Qt.rgba(0, 0, 0, 0.18))
            shadow: Qt.alpha(glow, 0.55)
            shadowRadius: 2.5
            Behavior on shine { Fade { response: Motion.small } }
            Behavior on glow { Fade { response: Motion.small } }
        }
        Words {
            anchors { left: light.right; leftMargin: 7; verticalCenter: parent.verticalCenter }
            text: connection.isOnline ? "Connected" : "No Internet"
            font.pixelSize: 12
            color: Theme.secondary
        }
        Row {
            anchors { right: parent.right; verticalCenter: parent.verticalCenter }
            spacing: 7
            Symbol { anchors.verticalCenter: parent.verticalCenter; name: "person.badge.gearshape.fill"; size: 9.5; color: Theme.secondary; opacity: 0.8 }
            Words {
                id: agents
                text: Wording.counted(frame.activeChats.agents, "Active Agent")
                font.pixelSize: 12
                color: Theme.secondary
                HoverHandler { onHoveredChanged: Tips.hover(agents, "Agents used in this workspace within the past hour", hovered) }
            }
        }
    }
}
