import QtQuick

// The scrolling column of a side page. What is put into it stands one below the other.
ScrollArea {
    id: list

    property bool isTight
    default property alias parts: column.data

    Column {
        id: column
        x: 10
        width: parent.width - 20
        topPadding: list.isTight ? 0 : 16
        bottomPadding: 10
        spacing: list.isTight ? 2 : 14
    }
}
