import QtQuick
import Pellar.Kit
import Pellar.Shared

// A list of records at a window's side, below the bar that sorts and searches it. What is chosen there stays in `list`:
//   SidebarRecords { list: people; prompt: "Find a human"; adds: "Add Human"; onAdd: …; delegate: SidebarPersonRow { … } }
Item {
    id: records

    required property QtObject list // a SortedList
    property var problems: [] // sentences on records that the list lacks
    property alias delegate: rows.delegate
    property alias chosen: rows.chosen // the handle of the one that is shown, or empty
    property alias kinds: bar.kinds
    property alias title: bar.title
    property alias kind: bar.kind
    property alias prompt: bar.prompt
    property alias adds: bar.adds

    signal choseKind(var kind)
    signal add()

    onVisibleChanged: if (!visible) bar.isFinding = false

    SidebarListBar {
        id: bar
        isAscending: records.list.order === ListOrder.Ascending
        wanted: records.list.wanted
        onChoseKind: kind => records.choseKind(kind)
        onChoseOrder: isAscending => records.list.order = isAscending ? ListOrder.Ascending : ListOrder.Descending
        onWants: words => records.list.wanted = words
        onAdd: records.add()
    }
    Column {
        id: lacking
        anchors.top: bar.bottom
        width: parent.width
        Repeater { model: records.problems; delegate: SidebarNote { required property string modelData; text: modelData } }
    }
    SidebarRows {
        id: rows
        anchors { top: lacking.bottom; bottom: parent.bottom; left: parent.left; right: parent.right }
        model: records.list.rows
    }
}
