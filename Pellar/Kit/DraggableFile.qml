import QtQuick
import Pellar.Kit

// Lets the view that it stands in be dragged out of the program as this file. Without a file nothing changes.
DragHandler {
    property string file

    target: null
    enabled: file !== ""
    onActiveChanged: if (active) FileDrags.begin(file, parent)
}
