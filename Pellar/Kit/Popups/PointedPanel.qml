import Pellar.Kit
import Pellar.Themes

// The surface of a panel that opens below a toolbar. Its content begins 11 pixels below its top edge.
PointedPanelShape {
    radius: 14
    fill: Theme.glass
    innerLine: Theme.bevelLine
    line: Theme.rimLine
    shadow: Qt.rgba(0, 0, 0, Theme.isLight ? 0.12 : 0.3)
    shadowRadius: 18
    shadowY: 8
}
