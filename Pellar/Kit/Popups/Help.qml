import QtQuick

// A tooltip for the view that it stands in.
HoverHandler {
    property string text

    onHoveredChanged: Tips.hover(parent, text, hovered)
}
