import QtQuick
import QtQuick.Layouts
import Pellar.Shared

// The figures above a page. They stand on one line, and are cut when that is too short.
RowLayout {
    id: row

    required property var chips // of ManagerItem

    width: parent ? parent.width : implicitWidth
    visible: chips.length > 0
    spacing: 8

    Repeater {
        model: row.chips
        delegate: ProfileChip {
            required property var modelData
            Layout.fillWidth: true
            Layout.maximumWidth: Math.ceil(implicitWidth)
            symbol: modelData.symbol
            text: modelData.title
        }
    }
    Item { Layout.fillWidth: true }
}
