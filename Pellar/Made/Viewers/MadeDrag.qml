import QtQuick
import Pellar.Made

// Lets the view that it stands in be dragged out of the program as a made file.
DragHandler {
    required property MadeFileActions actions

    target: null
    onActiveChanged: if (active) actions.drag(parent)
}
