import QtQuick
import Pellar.Themes

// One option of an open list.
Press {
    id: row

    spokenRole: Accessible.ListItem
    contentItem: Item {
        implicitWidth: words.implicitWidth + 12 + check.width + 20
        implicitHeight: 28
        Words { id: words; x: 10; anchors.verticalCenter: parent.verticalCenter; text: row.text }
        Symbol {
            id: check
            anchors { right: parent.right; rightMargin: 10; verticalCenter: parent.verticalCenter }
            name: "checkmark"
            size: 11
            weight: Font.DemiBold
            color: Theme.accentInk
            opacity: row.isChosen ? 1 : 0
        }
    }
    background: Rectangle { radius: 6; color: Qt.alpha(Theme.ink, row.isUnderPointer ? 0.08 : 0) }
}
