import QtQuick
import QtQuick.Templates as T

// The scrolling column of a side page. What is put into it stands one below the other.
Flickable {
    id: list

    property bool isTight
    default property alias content: column.data

    contentWidth: width
    contentHeight: column.implicitHeight
    clip: true
    boundsBehavior: Flickable.StopAtBounds
    T.ScrollBar.vertical: ScrollBar { }

    Column {
        id: column
        x: 10
        width: parent.width - 20
        topPadding: list.isTight ? 0 : 16
        bottomPadding: 10
        spacing: list.isTight ? 2 : 14
    }
}
