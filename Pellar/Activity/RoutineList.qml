import QtQuick
import Pellar.Activity
import Pellar.Kit
import Pellar.Themes

// The routines of a workspace, the next to run first.
Item {
    id: list

    required property RoutineDesk desk

    signal wantsNew()
    signal edited(var routine)

    ActivityHeading {
        id: heading
        symbol: "clock.arrow.circlepath"
        title: "Upcoming Routines"
        Words { text: Wording.counted(list.desk.count, "routine"); font.pixelSize: Theme.caption; color: Theme.secondary }
        PanelTextButton { text: "New Routine"; onClicked: list.wantsNew() }
    }
    Connections {
        target: list.desk
        function onTroubleChanged() {
            if (list.desk.trouble !== "")
                area.contentY = 0 // it stands above the routines
        }
    }
    ScrollArea {
        id: area
        anchors { top: heading.bottom; bottom: parent.bottom; left: parent.left; right: parent.right }
        RowColumn {
            x: 16
            width: parent.width - 32
            topPadding: 14
            bottomPadding: 14
            spacing: 8

            Trouble { text: list.desk.elsewhere; color: Theme.amber }
            Trouble { text: list.desk.trouble; color: Theme.red }
            Repeater {
                model: list.desk.routines
                delegate: RoutineRow { width: parent.width; desk: list.desk; onEdited: list.edited(row.routine) }
            }
            Repeater {
                model: list.desk.problems
                delegate: Trouble { required property string modelData; text: modelData }
            }
            Loader {
                width: parent.width
                active: list.desk.count === 0
                visible: active
                sourceComponent: Notice {
                    height: Math.max(implicitHeight, 260)
                    symbol: "clock.arrow.circlepath"
                    title: "No Routines Yet"
                    words: "A routine is work an agent does at set times: every weekday at 8, say. Make one here, or ask an agent to set one up."
                    PanelTextButton { text: "New Routine"; onClicked: list.wantsNew() }
                }
            }
        }
    }
}
