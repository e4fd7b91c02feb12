import QtQuick
import Pellar.AIs
import Pellar.Kit

// What the user keeps of a model: its name, its grade, and a note.
FormPanel {
    id: form

    required property ModelsDesk desk
    required property var edit

    title: (edit.isNew ? "Add " : "Change ") + edit.model.name
    symbol: "memorychip"
    action: edit.isNew ? "Add" : "Save"
    canAct: name.text.trim() !== ""
    trouble: desk.trouble
    onCancel: desk.discard()
    onAct: desk.save()

    function note() { desk.type(name.text, quality.chosen, notes.text) }

    FormField { title: "Name"; Field { id: name; width: parent.width; text: form.edit.model.name; onTextEdited: form.note(); Component.onCompleted: forceActiveFocus() } }
    FormField {
        title: "Quality"
        note: "Agents ask for a model by its quality, and a model that stops working is backed up by one of the same."
        Chooser {
            id: quality
            width: 180
            options: ["premium", "standard", "economic"]
            title: option => option[0].toUpperCase() + option.slice(1)
            chosen: form.desk.quality(form.edit.model)
            onChose: option => {
                chosen = option
                form.note()
            }
        }
    }
    FormField { title: "Notes"; TextBox { id: notes; width: parent.width; height: 64; text: form.edit.model.notes; onEdited: form.note() } }
}
