import QtQuick
import Pellar.Kit

// Tabs, bookmarks or the like side by side, each of its own width. They are one stop for the Tab key, with the left and right arrows within:
//   RowLine { height: 28; Repeater { … } }
FocusScope {
    id: list

    readonly property Item contentItem: line
    readonly property int orientation: Qt.Horizontal
    property alias spacing: line.spacing
    property alias leftPadding: line.leftPadding
    property alias rightPadding: line.rightPadding
    default property alias rows: line.data

    implicitWidth: line.implicitWidth
    implicitHeight: line.implicitHeight

    Row { id: line; height: parent.height }
    RowStop { view: list }
}
