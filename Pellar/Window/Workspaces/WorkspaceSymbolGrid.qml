import QtQuick
import Pellar.Kit
import Pellar.Themes

// Lets the user pick the symbol of a workspace. The owner keeps it.
Item {
    id: picker

    required property var symbols
    required property int columns
    property string chosen
    readonly property int gap: 6

    signal chose(string symbol)

    width: parent ? parent.width : 0
    implicitHeight: grid.contentHeight - gap

    GridView {
        id: grid
        width: picker.width + picker.gap
        height: contentHeight
        interactive: false
        cellWidth: Math.floor(width / picker.columns)
        cellHeight: 34 + picker.gap
        currentIndex: -1
        model: picker.symbols
        RowStop { view: grid }
        delegate: Press {
            id: cell
            required property string modelData
            width: grid.cellWidth - picker.gap
            height: 34
            corner: 8
            text: modelData
            isChosen: modelData === picker.chosen
            spokenRole: Accessible.RadioButton
            Accessible.name: modelData.replace(/\./g, " ")
            onClicked: picker.chose(modelData)

            contentItem: Item {
                Symbol {
                    anchors.centerIn: parent
                    name: cell.modelData
                    size: 14
                    weight: Font.Medium
                    color: cell.isChosen ? Theme.accentInk : Theme.secondary
                }
            }
            background: Rectangle {
                radius: 8
                color: Theme.primary(cell.isChosen ? 0.12 : 0.04)
                border { width: cell.isChosen ? 1.5 : 0; color: Theme.accent }
            }
        }
    }
}
