import QtQuick
import Pellar.Projects
import Pellar.Shared
import Pellar.Staff
import Pellar.Window

// The projects of the workspace.
SidebarRecords {
    id: records

    required property WorkspaceState window

    list: ProjectList { id: projects; roster: records.window.threads.projects }
    chosen: window.threads.chosen
    problems: window.threads.projects.problems
    prompt: "Find a project"
    adds: "Add Project"
    onAdd: window.forms.open(FormKind.Project)
    delegate: SidebarProjectRow {
        required property var row
        project: row
        isChosen: records.window.threads.chosen === row.handle
        onClicked: records.window.threads.toggle(row.handle)
    }
    Connections {
        target: records.window
        function onEntered() { projects.wanted = "" }
    }
}
