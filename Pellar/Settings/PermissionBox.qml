import QtQuick
import Pellar.Kit
import Pellar.Themes

// The box around rules or folders, one below the other.
Box {
    default property alias rows: rows.data

    width: parent.width
    height: rows.height
    radius: 8
    fill: Theme.primary(0.045)
    line: Theme.primary(0.08)

    Column { id: rows; width: parent.width }
}
