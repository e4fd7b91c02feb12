import QtQuick
import Pellar.Kit
import Pellar.Shared
import Pellar.Staff
import Pellar.Themes

// Lies over the page of a team, and puts agents on it that are dragged there from a list.
Item {
    id: drop

    required property QtObject personnel
    required property var team
    property real corner: 12

    anchors.fill: parent

    Outcome { id: joining; onTroubleChanged: if (trouble !== "") told.restart() }
    Timer { id: told; interval: 8000 }
    DropArea {
        id: area

        // Those who hang at the pointer and aren't on the team yet. Files have a text too: they are for the chat below.
        function newcomers(drag) { return drag.hasUrls ? [] : drop.personnel.newcomers(drag.text, drop.team) }

        anchors.fill: parent
        onEntered: drag => {
            told.stop()
            drag.accepted = newcomers(drag).length > 0
        }
        onDropped: dropped => {
            const agents = newcomers(dropped)
            if (agents.length === 0)
                return
            dropped.accept(Qt.CopyAction)
            drop.personnel.teams.addMembers(agents, drop.team.handle, joining)
        }
    }
    // What went wrong stands there for a while.
    Rectangle {
        anchors.centerIn: parent
        width: failure.width + 28
        height: failure.height + 20
        radius: 10
        visible: told.running
        color: Theme.glass.bottom
        border.color: Theme.primary(0.14)
        Trouble { id: failure; anchors.centerIn: parent; width: Math.min(implicitWidth, drop.width - 60); text: joining.trouble; color: Theme.red }
    }
    Item {
        anchors.fill: parent
        opacity: area.containsDrag ? 1 : 0
        visible: opacity > 0
        Behavior on opacity { Fade { response: Motion.small } }

        Rectangle {
            anchors.fill: parent
            radius: drop.corner
            color: Qt.alpha(Theme.accent, 0.1)
            border { width: 2; color: Theme.accent }
        }
        Rectangle {
            anchors { horizontalCenter: parent.horizontalCenter; bottom: parent.bottom; bottomMargin: 14 }
            width: face.implicitWidth + 24
            height: 28
            radius: 14
            color: Theme.glass.bottom
            Row {
                id: face
                anchors.centerIn: parent
                spacing: 5
                Symbol { anchors.verticalCenter: parent.verticalCenter; name: "plus.circle.fill"; size: 12; weight: Font.Medium }
                Words { text: "Drop to add to the team"; font { pixelSize: 12; weight: Font.Medium } }
            }
        }
    }
}
