import Pellar.Themes

// The surface of what floats above a page: menus, lists, boxes.
Plate {
    radius: 14
    fill: Theme.glass
    innerLine: Theme.bevelLine
    line: Theme.rimLine
    shadow: Qt.rgba(0, 0, 0, Theme.isLight ? 0.12 : 0.3)
    shadowRadius: 18
    shadowY: 8
}
