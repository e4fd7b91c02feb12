import QtQuick
import Pellar.Themes

// A labelled place for a control, which a screen reader calls by the label unless it has a name of its own, and explains by the note.
// What is put into it may bind its width to the field's.
Column {
    id: field

    property string title
    property string note
    property bool isTold // the note, by a control
    default property alias field: room.data

    width: parent ? parent.width : implicitWidth
    spacing: 5
    Component.onCompleted: {
        for (let at = 0; at < room.children.length; ++at) {
            const control = room.children[at]
            if (control.name === "")
                control.name = title
            if (control.hint === "") {
                control.hint = Qt.binding(() => note)
                isTold = true
            }
        }
    }

    Words {
        text: field.title.toUpperCase()
        font { pixelSize: 10; weight: Font.DemiBold; letterSpacing: 0.8 }
        color: Theme.secondary
        Accessible.ignored: true
    }
    Column { id: room; width: parent.width; spacing: 6 }
    Words {
        width: parent.width
        visible: field.note !== ""
        text: field.note
        font.pixelSize: Theme.caption
        color: Theme.tertiary
        wrapMode: Text.Wrap
        Accessible.role: Accessible.StaticText
        Accessible.ignored: field.isTold
    }
}
