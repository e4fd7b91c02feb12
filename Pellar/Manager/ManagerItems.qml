import QtQuick
import Pellar.Kit
import Pellar.Manager
import Pellar.Themes

// One list of a page, below its heading. As one of several columns it has a ground.
Rectangle {
    id: list

    required property var row // a ShownGroup
    required property ManagerPlace place
    property bool isColumn

    implicitHeight: column.height + 2 * column.y
    radius: 10
    color: isColumn ? Theme.primary(0.04) : "transparent"

    Column {
        id: column
        x: y
        y: list.isColumn ? 10 : 0
        width: parent.width - 2 * x
        spacing: 4
        ManagerHeading { text: list.row.title }
        PageRows {
            visible: count > 0
            model: list.row.rows
            each: 44
            spacing: 4
            delegate: ManagerItemRow {
                width: ListView.view.width
                isChosen: row.id === list.place.marked
                onClicked: list.place.chooseItem(row)
                onDoubleClicked: list.place.openHit()
            }
        }
        SidebarNote { visible: list.row.count === 0; leftPadding: 8; rightPadding: 8; text: list.row.nothing }
    }
}
