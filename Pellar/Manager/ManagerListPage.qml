import QtQuick
import Pellar.Manager

// The lists of a tab, one below the other or side by side.
ManagerScroll {
    id: page

    Grid {
        id: grid
        width: parent.width
        columns: page.place.inColumns ? Math.max(lists.count, 1) : 1
        columnSpacing: 12
        rowSpacing: 16
        Repeater {
            id: lists
            model: page.place.lists
            delegate: ManagerItems {
                width: (grid.width - (grid.columns - 1) * grid.columnSpacing) / grid.columns
                isColumn: page.place.inColumns
                place: page.place
            }
        }
    }
}
