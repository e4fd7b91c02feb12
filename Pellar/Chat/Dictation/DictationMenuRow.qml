import QtQuick
import Pellar.Kit
import Pellar.Themes

// One line of the choices for dictation: a choice, or what leads to a further list.
Press {
    id: row

    property string value // that is in force, of a row that leads on
    property bool goesOn

    spokenRole: goesOn ? Accessible.Button : Accessible.ListItem
    Accessible.description: value
    implicitHeight: 28
    contentItem: Item {
        Words {
            x: 10
            width: (row.goesOn ? shown.x : check.x) - 22
            anchors.verticalCenter: parent.verticalCenter
            text: row.text
            elide: Text.ElideRight
        }
        Words {
            id: shown
            anchors { right: check.left; rightMargin: 8; verticalCenter: parent.verticalCenter }
            visible: row.goesOn
            text: row.value
            color: Theme.secondary
        }
        Symbol {
            id: check
            anchors { right: parent.right; rightMargin: 10; verticalCenter: parent.verticalCenter }
            name: row.goesOn ? "chevron.right" : "checkmark"
            size: row.goesOn ? 10 : 11
            weight: Font.DemiBold
            color: row.goesOn ? Theme.secondary : Theme.accentInk
            opacity: row.goesOn || row.isChosen ? 1 : 0
        }
    }
    background: Rectangle { radius: 6; color: Theme.primary(row.isUnderPointer ? 0.08 : 0) }
}
