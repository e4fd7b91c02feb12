import QtQuick
import Pellar.Kit
import Pellar.Themes

// One figure about the workspace. A click leads to what it counts, unless that can't be gone to.
Press {
    id: tile

    property string symbol
    property string name
    property string figure
    property string note
    property bool isMarked
    property bool canOpen
    property string leadsTo: name.toLowerCase()

    corner: 10
    enabled: canOpen
    help: canOpen ? "Goes to " + leadsTo : ""
    spokenRole: canOpen ? Accessible.Button : Accessible.StaticText
    Accessible.name: name + ", " + figure + (note ? ", " + note : "")

    contentItem: Item {
        implicitHeight: column.height + 18
        Column {
            id: column
            x: 11
            y: 9
            width: parent.width - 22
            spacing: 4
            Row {
                spacing: 6
                Symbol { id: symbol; anchors.verticalCenter: parent.verticalCenter; name: tile.symbol; size: 10; weight: Font.DemiBold; color: Theme.secondary }
                Words {
                    anchors.verticalCenter: parent.verticalCenter
                    width: column.width - symbol.width - 6
                    text: tile.name
                    font { pixelSize: 9; weight: Font.DemiBold; letterSpacing: 0.5; capitalization: Font.AllUppercase }
                    fontSizeMode: Text.HorizontalFit
                    minimumPixelSize: 7
                    color: Theme.secondary
                }
            }
            Words {
                width: parent.width
                height: 29
                verticalAlignment: Text.AlignVCenter
                text: tile.figure
                font { pixelSize: 24; weight: Font.DemiBold }
                fontSizeMode: Text.HorizontalFit
                minimumPixelSize: 14
                color: tile.isMarked ? Theme.accentInk : Theme.ink
            }
            Words { width: parent.width; text: tile.note || " "; font.pixelSize: 10; color: Theme.tertiary }
        }
    }
    background: Box { radius: 10; fill: Theme.primary(tile.canOpen && tile.isUnderPointer ? 0.09 : 0.045); line: Theme.primary(0.08) }
}
