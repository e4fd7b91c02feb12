import QtQuick
import Pellar.Kit
import Pellar.Library
import Pellar.Research

// The form for new research, the runs that are under way, and those that have finished.
SidebarRows {
    id: list

    required property ResearchDesk desk

    topMargin: 10
    spacing: 4
    model: desk.items
    delegate: Column {
        id: place
        required property var row
        x: 10
        width: list.width - 20
        spacing: 4
        ListHeading {
            visible: title !== ""
            title: place.row.heading
            symbol: title === "Finished" ? "checkmark.circle.fill" : "hourglass"
        }
        ResearchRow { item: place.row; isChosen: item.id === list.desk.chosen; onClicked: list.desk.choose(item.id) }
    }
}
