import QtQuick
import Pellar.Themes

// A labelled place for a control, which a screen reader calls by the label unless it has a name of its own. What is put into it may
// bind its width to the field's.
Column {
    id: field

    property string title
    property string note
    default property alias field: room.data

    width: parent ? parent.width : implicitWidth
    spacing: 5
    Component.onCompleted: {
        for (let at = 0; at < room.children.length; ++at)
            if (room.children[at].name === "")
                room.children[at].name = title
    }

    Words {
        text: field.title.toUpperCase()
        font { pixelSize: 10; weight: Font.DemiBold; letterSpacing: 0.8 }
        color: Theme.secondary
    }
    Column { id: room; width: parent.width; spacing: 6 }
    Words {
        width: parent.width
        visible: field.note !== ""
        text: field.note
        font.pixelSize: Theme.caption
        color: Theme.tertiary
        wrapMode: Text.Wrap
    }
}
