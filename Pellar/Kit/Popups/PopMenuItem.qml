import QtQuick
import QtQuick.Templates as T
import Pellar.Themes

T.MenuItem {
    id: item

    property string symbol
    property bool isDestructive
    readonly property int spokenRole: Accessible.MenuItem
    readonly property color ink: highlighted ? Theme.inkOnChosen : isDestructive ? Theme.red : Theme.ink

    implicitWidth: row.implicitWidth + leftPadding + rightPadding
    implicitHeight: 26
    leftPadding: 10
    rightPadding: 10
    opacity: enabled ? 1 : 0.4
    Accessible.name: text

    contentItem: Item {
        Row {
            id: row
            anchors.verticalCenter: parent.verticalCenter
            spacing: 8
            Symbol {
                anchors.verticalCenter: parent.verticalCenter
                visible: item.checkable
                opacity: item.checked ? 1 : 0
                name: "checkmark"
                size: 11
                weight: Font.DemiBold
                color: item.ink
            }
            Symbol {
                anchors.verticalCenter: parent.verticalCenter
                visible: item.symbol !== ""
                name: item.symbol
                size: 12
                color: item.ink
            }
            Words { anchors.verticalCenter: parent.verticalCenter; text: item.text; color: item.ink }
            Item { width: item.subMenu ? 12 : 0; height: 1 }
        }
    }
    arrow: Symbol {
        anchors { right: parent.right; rightMargin: 8; verticalCenter: parent.verticalCenter }
        visible: item.subMenu
        name: "chevron.right"
        size: 9
        weight: Font.DemiBold
        color: item.ink
    }
    background: Plate {
        radius: 6
        fill: Theme.chosen
        visible: item.highlighted
    }
}
