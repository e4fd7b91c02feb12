import QtQuick
import Pellar.Themes

// The left and right edge of the open tab in its row, measured. When another tab opens, they slide there.
QtObject {
    id: edges

    property Item current // the open one
    readonly property real left: openLeft + (from.x - openLeft) * (1 - way)
    readonly property real right: openRight + (from.y - openRight) * (1 - way)

    property Item open
    readonly property real openLeft: open ? open.x : 0
    readonly property real openRight: open ? openLeft + open.width : 0
    property real way: 1 // while they slide, they are still a part of it from where they were
    property point from
    readonly property Spring slide: Spring { target: edges; property: "way"; from: 0; to: 1; response: Motion.selection }

    onCurrentChanged: {
        const isSliding = open && current
        from = Qt.point(left, right)
        open = current
        if (isSliding)
            slide.restart()
    }
}
