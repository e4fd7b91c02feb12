import QtQuick
import Pellar.Activity
import Pellar.Kit
import Pellar.Themes

// The pages of the activity panel, and its form with each kind of schedule.
Item {
    width: 2010
    height: 1480

    ThemeBackground { anchors.fill: parent }

    component Page: CardSurface {
        property alias page: panel.page
        width: 660
        height: 450
        ToolbarActivity { id: panel; anchors.fill: parent; isShown: true; chats: activeChats }
    }
    component Form: CardSurface {
        id: form
        required property int kind
        width: 660
        height: 490
        RoutineForm { anchors.fill: parent; editor: editor }
        RoutineEditor {
            id: editor
            Component.onCompleted: {
                add()
                draft.kind = form.kind
                draft.name = "Morning brief"
                if (form.kind === ScheduleKind.Weekly)
                    draft.prompt = "Tell me what's on today.\n\n1\n2\n3\n4\n5\n6\n7\n8\n9"
            }
        }
    }

    Page { x: 10; y: 10; page: "Active" }
    Page { x: 680; y: 10; page: "Routines" }
    Form { x: 1350; y: 10; kind: ScheduleKind.Daily }
    Form { x: 10; y: 510; kind: ScheduleKind.Weekly }
    Form { x: 680; y: 510; kind: ScheduleKind.Monthly }
    Form { x: 1350; y: 510; kind: ScheduleKind.Hourly }
    Form { x: 10; y: 1010; height: 460; kind: ScheduleKind.Once }
    Form { x: 680; y: 1010; height: 460; kind: ScheduleKind.Custom }
}
