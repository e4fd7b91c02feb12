import QtQuick

// Keeps a list that stands at its start there while its header grows or shrinks, as with the window's width: the toolkit moves the header
// instead.
//   ListView { id: page; header: …; StayAtStart { target: page } }
Connections {
    property real start // where the list began until now

    function onOriginYChanged() {
        if (target.contentY === start)
            target.contentY = target.originY
        start = target.originY
    }
}
