import QtQuick
import Pellar.Kit
import Pellar.Projects
import Pellar.Shared
import Pellar.Staff

// Makes a project, or changes one.
FormPanel {
    id: form

    required property Personnel personnel
    required property ProjectRoster roster
    property var editing // the project that is changed; undefined for a new one

    signal done(var project)

    implicitWidth: 520
    title: editing ? "Edit Project" : "New Project"
    symbol: editing ? "folder.fill" : "folder.badge.plus"
    action: editing ? "Save" : "Add Project"
    canAct: /\S/.test(named.text) && !saving.isAwaited
    trouble: saving.trouble
    onAct: {
        if (editing)
            roster.change(editing, named.text, about.text, saving)
        else
            roster.add(named.text, handle.typed, about.text, saving)
    }
    Component.onCompleted: named.forceActiveFocus()

    Outcome { id: saving; onCame: project => form.done(project) }

    Row {
        width: parent.width
        spacing: 12
        FormField {
            width: (parent.width - 12) / 2
            title: "Name"
            Field { id: named; width: parent.width; placeholderText: "Ex. Website Redesign, Spring Launch, etc"; given: form.editing ? form.editing.name : "" }
        }
        HandleField {
            id: handle
            width: (parent.width - 12) / 2
            mark: "::"
            fixed: form.editing ? form.editing.handle : ""
            made: form.roster.freeHandle(named.text, "")
            calledOn: "How it's referred to"
            nothing: "How the project is referred to."
            clean: text => form.personnel.typedHandle(text)
        }
    }
    FormField {
        title: "Project Goal"
        Field { id: about; width: parent.width; placeholderText: "One sentence on what the project is for."; given: form.editing ? form.editing.description : "" }
    }
}
