import QtQuick
import QtQuick.Layouts
import Pellar.Activity
import Pellar.Kit
import Pellar.Themes

// Makes a routine, or changes one.
Item {
    id: form

    required property RoutineEditor editor
    readonly property var draft: editor.draft
    readonly property var routine: editor.routine // undefined for a new one

    enabled: !editor.isSaving
    KeyAnswer { key: Qt.Key_Escape; onPressed: form.editor.leave() } // what was typed stays

    Item {
        id: header
        width: parent.width
        height: 39
        RowLayout {
            anchors { fill: parent; leftMargin: 14; rightMargin: 14; bottomMargin: 1 }
            spacing: 6
            PanelIconButton { symbol: "chevron.left"; help: "Back to the routines"; onClicked: form.editor.giveUp() }
            Words { Layout.leftMargin: 2; text: form.routine ? "Edit Routine" : "New Routine"; font.weight: Font.DemiBold }
            Words {
                Layout.fillWidth: true
                Layout.leftMargin: 6
                text: form.routine && form.routine.madeBy.startsWith("@") ? "Made by " + form.routine.madeBy : ""
                font.pixelSize: Theme.caption
                color: Theme.secondary
            }
        }
        Rectangle { anchors.bottom: parent.bottom; width: parent.width; height: 1; color: Theme.primary(0.14) }
    }
    ScrollArea {
        anchors { top: header.bottom; bottom: parent.bottom; left: parent.left; right: parent.right }
        Column {
            id: column
            readonly property real half: (width - 12) / 2
            x: 16
            width: Math.min(parent.width - 32, 560)
            topPadding: 16
            bottomPadding: 16
            spacing: 14

            Row {
                spacing: 12
                FormField {
                    width: column.half
                    title: "Name"
                    Field {
                        width: parent.width
                        placeholderText: "Ex. Morning brief"
                        text: form.draft.name
                        onTextEdited: form.editor.draft.name = text
                        Component.onCompleted: forceActiveFocus()
                    }
                }
                FormField {
                    width: column.half
                    title: "Done By"
                    Chooser {
                        width: parent.width
                        name: "Done by"
                        listWidth: 220
                        options: form.editor.doers
                        title: doer => form.editor.doerNames[doer] ?? doer
                        chosen: form.draft.agent
                        onChose: doer => form.editor.draft.agent = doer
                    }
                }
            }
            Row {
                spacing: 12
                FormField {
                    width: column.half
                    title: "Project"
                    note: "Optional. The run is that project's work, and its agents can be chosen."
                    Chooser {
                        width: parent.width
                        name: "Project"
                        listWidth: 220
                        options: form.editor.projects
                        title: project => form.editor.projectNames[project] ?? project
                        chosen: form.draft.project
                        onChose: project => form.editor.draft.project = project
                    }
                }
                FormField {
                    width: column.half
                    title: "Time Limit"
                    note: "A run that takes longer is stopped."
                    Chooser {
                        width: parent.width
                        name: "Time limit"
                        listWidth: 160
                        options: form.editor.limits
                        title: minutes => form.editor.limitInWords(minutes)
                        chosen: form.draft.limit
                        onChose: minutes => form.editor.draft.limit = minutes
                    }
                }
            }
            FormField { title: "When"; RoutineTimes { width: parent.width; editor: form.editor } }
            FormField {
                title: "What to Do"
                note: "What the agent is asked each time. It's read cold, so say where things are and what to end with."
                TextBox {
                    width: parent.width
                    height: Math.max(78, Math.min(textHeight + 2, 174))
                    placeholderText: "Ex. Tell me what's on today, and what's waiting on me."
                    text: form.draft.prompt
                    onEdited: form.editor.draft.prompt = text
                }
            }
            FormField {
                title: "If a Run Is Missed"
                note: "A run is missed when the " + Wording.machine + " was asleep or Pellar wasn't open at its time."
                Chooser {
                    width: 260
                    name: "If a run is missed"
                    listWidth: 260
                    options: [0, 1]
                    title: missed => ["Run it once, when Pellar is back", "Skip it"][missed]
                    chosen: form.draft.missed
                    onChose: missed => form.editor.draft.missed = missed
                }
            }
            Trouble { text: form.editor.trouble; color: Theme.red }
            Row {
                anchors.right: parent.right
                topPadding: 4
                spacing: 8
                PushButton { text: "Cancel"; onClicked: form.editor.giveUp() }
                PushButton { text: form.routine ? "Save" : "Add Routine"; isProminent: true; enabled: form.editor.canSave; onClicked: form.editor.save() }
            }
        }
    }
}
