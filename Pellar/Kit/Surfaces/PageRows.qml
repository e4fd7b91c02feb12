import QtQuick
import Pellar.Kit

// Rows of one height in a page that scrolls as a whole: only those near the view exist. They are one stop for the Tab key.
//   ScrollArea { Column { PageRows { model: page.rows; each: 44; delegate: … } } }
Item {
    id: list

    property alias model: rows.model
    property alias delegate: rows.delegate
    property alias spacing: rows.spacing
    readonly property alias count: rows.count
    required property real each // how high a row is

    readonly property Flickable area: {
        let item = parent
        while (item && !(item instanceof Flickable))
            item = item.parent
        return item
    }
    readonly property real step: each + spacing
    // How far the rows are scrolled out of the page. What stands above them may grow.
    readonly property real gone: area ? area.contentY - (area.contentHeight, mapToItem(area.contentItem, 0, 0).y) : 0

    width: parent ? parent.width : 0
    implicitHeight: Math.max(rows.count * step - spacing, 0)

    ListView {
        id: rows
        y: Math.max(0, Math.min(list.gone, list.implicitHeight - height))
        width: parent.width
        height: Math.min(list.implicitHeight, list.area ? list.area.height : list.implicitHeight)
        // Where rows come or go above those in sight, the list moves its own beginning.
        onYChanged: contentY = y + originY
        onOriginYChanged: Qt.callLater(() => { contentY = y + originY })
        interactive: false
        cacheBuffer: 2 * list.step
        currentIndex: -1
        RowStop {
            view: rows
            onMissed: row => list.area.contentY = Math.min(list.area.contentY + row * list.step - list.gone, list.area.contentHeight - list.area.height)
        }
    }
}
