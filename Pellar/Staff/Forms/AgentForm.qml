import QtQuick
import Pellar.AIs
import Pellar.Kit
import Pellar.Shared
import Pellar.Staff

// Makes an agent, or changes one.
FormPanel {
    id: form

    required property Personnel personnel
    property var editing // the agent that is changed; undefined for a new one
    property var brain: editing ? choices.of(editing) : choices.usual
    readonly property var models: {
        const models = Array.from(choices.models)
        return brain && !models.some(model => model.reference === brain.reference) ? models.concat([brain]) : models
    }

    signal done(var agent)

    implicitWidth: 520
    title: editing ? "Edit Agent" : "New Agent"
    symbol: editing ? "person.badge.gearshape.fill" : "person.crop.circle.badge.plus"
    action: editing ? "Save" : "Add Agent"
    canAct: /\S/.test(named.text) && brain !== undefined && !saving.isAwaited
    trouble: saving.trouble
    onAct: {
        const agents = personnel.agents
        if (editing)
            agents.change(editing, named.text, role.text, about.text, instructions.text, brain, saving)
        else
            agents.add(named.text, handle.typed, role.text, about.text, instructions.text, brain, saving)
    }
    Component.onCompleted: named.forceActiveFocus()
    property int modelRevision // counts what changes about the models that are there
    onModelRevisionChanged: choices.refresh()
    onVisibleChanged: if (visible) choices.refresh() // it may have been left for a while

    BrainChoices { id: choices }
    Outcome { id: saving; onCame: agent => form.done(agent) }

    Row {
        width: parent.width
        spacing: 12
        FormField {
            width: (parent.width - 12) / 2
            title: "Name"
            Field { id: named; width: parent.width; placeholderText: "Ada"; given: form.editing ? form.editing.name : "" }
        }
        HandleField {
            id: handle
            width: (parent.width - 12) / 2
            fixed: form.editing ? form.editing.handle : ""
            made: form.personnel.freeHandle(named.text, "")
            example: "ada"
            clean: text => form.personnel.typedHandle(text)
        }
    }
    FormField {
        title: "Role"
        note: "Who it is, in a few words, like a job title."
        Field { id: role; width: parent.width; placeholderText: "Researcher"; given: form.editing ? form.editing.role : "" }
    }
    FormField {
        title: "When to Ask It"
        note: "A line for you and for other agents, who go by it to decide whether to ask."
        Field {
            id: about
            width: parent.width
            placeholderText: "Use for questions that need careful research and sources."
            given: form.editing ? form.editing.description : ""
        }
    }
    FormField {
        title: "Model"
        note: "The model its chats run on."
        Chooser {
            width: 260
            name: "Model"
            placeholder: "Choose a model"
            listWidth: 240
            options: form.models
            title: model => model.name
            chosen: form.models.find(model => form.brain && model.reference === form.brain.reference)
            onChose: model => form.brain = model
        }
    }
    FormField {
        title: "Instructions"
        note: "How it works and answers. They can be left for later."
        TextBox { id: instructions; width: parent.width; implicitHeight: 96; given: form.editing ? form.editing.instructions : "" }
    }
}
