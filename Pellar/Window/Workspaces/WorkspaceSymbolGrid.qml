import QtQuick
import Pellar.Kit
import Pellar.Themes

// Lets the user pick the symbol of a workspace. The owner keeps it.
Grid {
    id: grid

    required property var symbols
    property string chosen

    signal chose(string symbol)

    width: parent ? parent.width : implicitWidth
    spacing: 6

    Repeater {
        model: grid.symbols
        delegate: Press {
            id: cell
            required property string modelData
            width: (grid.width - (grid.columns - 1) * grid.spacing) / grid.columns
            height: 34
            corner: 8
            text: modelData
            isChosen: modelData === grid.chosen
            spokenRole: Accessible.RadioButton
            Accessible.name: modelData.replace(/\./g, " ")
            onClicked: grid.chose(modelData)

            contentItem: Item {
                Symbol {
                    anchors.centerIn: parent
                    name: cell.modelData
                    size: 14
                    weight: Font.Medium
                    color: cell.isChosen ? Theme.accent : Theme.secondary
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
