import QtQuick
import Pellar.Kit
import Pellar.Shared
import Pellar.Staff

// Makes a team, or changes one.
FormPanel {
    id: form

    required property Personnel personnel
    property var editing // the team that is changed; undefined for a new one

    signal done(var team)

    implicitWidth: 520
    title: editing ? "Edit Team" : "New Team"
    symbol: "folder.and.person.fill"
    action: editing ? "Save" : "Create Team"
    canAct: /\S/.test(named.text) && !saving.isAwaited
    trouble: saving.trouble
    onAct: {
        if (editing)
            personnel.teams.change(editing, named.text, about.text, saving)
        else
            personnel.teams.add(named.text, handle.typed, about.text, saving)
    }
    Component.onCompleted: named.forceActiveFocus()

    Outcome { id: saving; onCame: team => form.done(team) }

    Row {
        width: parent.width
        spacing: 12
        FormField {
            width: (parent.width - 12) / 2
            title: "Name"
            Field { id: named; width: parent.width; placeholderText: "Ex. Marketing, Accounting, etc"; given: form.editing ? form.editing.name : "" }
        }
        HandleField {
            id: handle
            width: (parent.width - 12) / 2
            fixed: form.editing ? form.editing.handle : ""
            made: form.personnel.freeHandle(named.text, "")
            nothing: "How the team is called on."
            clean: text => form.personnel.typedHandle(text)
        }
    }
    FormField {
        title: "Team Purpose"
        Field { id: about; width: parent.width; placeholderText: "One sentence description of team purpose."; given: form.editing ? form.editing.description : "" }
    }
}
