import QtQuick
import Pellar.Kit

// A column of rows of any height, for a page that scrolls as a whole. All of them exist, and they are one stop for the Tab key:
//   ScrollArea { RowColumn { Repeater { … } } }
FocusScope {
    id: list

    readonly property Item contentItem: column
    property alias spacing: column.spacing
    property alias topPadding: column.topPadding
    property alias bottomPadding: column.bottomPadding
    default property alias rows: column.data

    width: parent ? parent.width : implicitWidth
    implicitWidth: column.implicitWidth
    implicitHeight: column.implicitHeight

    Column { id: column; width: parent.width }
    RowStop { view: list; onMoved: distance => sight.follow(distance) }
    FocusSight { id: sight; rows: column }
}
