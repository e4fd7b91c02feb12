import QtQuick
import Pellar.Account
import Pellar.Kit
import Pellar.Projects
import Pellar.Shared
import Pellar.Staff
import Pellar.Window

// One of the forms that lie over the window.
WindowSheet {
    id: sheet

    required property var row // a WindowForm
    required property WorkspaceState window

    signal asked(var summon)

    function end() { window.forms.end(row.number) }
    // Who was made is shown, unless the user has turned to something else meanwhile. After a change everything stays in its place.
    function finish(summon: var) {
        const isNew = isPresented && row.handle === ""
        end()
        if (isNew)
            asked(summon)
    }

    isKept: true
    isPresented: window.forms.shown === row.number
    onDismissed: window.forms.leave()
    onIsThereChanged: if (!isThere && row.hasEnded) Qt.callLater(window.forms.drop, row.number)
    panel: ({
        [FormKind.Agent]: agent,
        [FormKind.Human]: human,
        [FormKind.Team]: team,
        [FormKind.Project]: project,
        [FormKind.Members]: members,
        [FormKind.Workspace]: workspace
    })[row.kind]

    Component {
        id: agent
        AgentForm {
            Component.onCompleted: sheet.window.forms.follow(sheet.row.number, this)
            personnel: sheet.window.personnel
            editing: sheet.row.record
            modelRevision: CloudAccount.modelRevision
            onCancel: sheet.end()
            onDone: agent => sheet.finish(Summons.agent(agent.handle))
        }
    }
    Component {
        id: human
        PersonForm {
            Component.onCompleted: sheet.window.forms.follow(sheet.row.number, this)
            personnel: sheet.window.personnel
            editing: sheet.row.record
            onCancel: sheet.end()
            onDone: person => sheet.finish(Summons.person(person.handle))
        }
    }
    Component {
        id: team
        TeamForm {
            Component.onCompleted: sheet.window.forms.follow(sheet.row.number, this)
            personnel: sheet.window.personnel
            editing: sheet.row.record
            onCancel: sheet.end()
            onDone: team => sheet.finish(Summons.team(team.handle))
        }
    }
    Component {
        id: project
        ProjectForm {
            Component.onCompleted: sheet.window.forms.follow(sheet.row.number, this)
            personnel: sheet.window.personnel
            roster: sheet.window.threads.projects
            editing: sheet.row.record
            onCancel: sheet.end()
            onDone: project => sheet.finish(Summons.project(project.handle))
        }
    }
    Component {
        id: members
        ProjectMemberForm {
            personnel: sheet.window.personnel
            roster: sheet.window.threads.projects
            project: sheet.row.record
            onCancel: sheet.end()
            onDone: sheet.end()
        }
    }
    Component { id: workspace; NewWorkspaceForm { workspaces: sheet.window.workspaces; onCancel: sheet.end(); onDone: sheet.end() } }
}
