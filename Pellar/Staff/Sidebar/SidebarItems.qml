import QtQuick
import Pellar.Kit
import Pellar.Staff

// Rows of a profile's side: notes, skills, steps or tasks. `note` is what stands there while there are none.
RowColumn {
    id: list

    required property var items // of ProfileItem
    property string note
    property date now

    signal opened(var item)

    Repeater {
        model: list.items
        delegate: SidebarItemRow {
            id: row
            required property var modelData
            text: modelData.title
            detail: modelData.detailAt(list.now)
            help: modelData.help
            isButton: modelData.opens !== ""
            onClicked: if (isButton) list.opened(modelData)
            SidebarSymbol { anchors.centerIn: parent; name: row.modelData.symbol }
        }
    }
    SidebarNote { visible: list.items.length === 0 && list.note !== ""; text: list.note }
}
