import QtQuick
import Pellar.Kit
import Pellar.Themes

// The rows of one page of a profile. While there are none, it says what will be. It is the whole page that scrolls, but only the rows
// near the view exist.
Item {
    id: list

    property alias model: rows.model
    property alias delegate: rows.delegate
    property int most: 100000 // how many are shown
    required property string nothing

    readonly property Flickable page: {
        let item = parent
        while (item && !(item instanceof Flickable))
            item = item.parent
        return item
    }
    readonly property real whole: Math.max(Math.min(rows.count, most) * 36 - 2, 0)
    // How far its rows are scrolled out of the page. What stands above it may grow.
    readonly property real gone: page ? page.contentY - (page.contentHeight, mapToItem(page.contentItem, 0, 0).y) : 0

    width: parent ? parent.width : 0
    implicitHeight: rows.count > 0 ? whole : Math.max(words.height, 140)

    ListView {
        id: rows
        y: Math.max(0, Math.min(list.gone, list.whole - height))
        width: parent.width
        height: Math.min(list.whole, list.page ? list.page.height : list.whole)
        contentY: y
        spacing: 2
        interactive: false
        clip: count > list.most
        cacheBuffer: 72
        currentIndex: -1
        RowStop { view: rows; onMissed: row => list.page.contentY = Math.min(list.page.contentY + row * 36 - list.gone, list.page.contentHeight - list.page.height) }
    }
    Words {
        id: words
        anchors { left: parent.left; right: parent.right; verticalCenter: parent.verticalCenter }
        visible: rows.count === 0
        text: list.nothing
        font.pixelSize: Theme.callout
        color: Theme.tertiary
        horizontalAlignment: Text.AlignHCenter
        wrapMode: Text.Wrap
    }
}
