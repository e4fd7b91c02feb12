import QtQuick
import QtQuick.Templates as T
import Pellar.Kit
import Pellar.Themes

// Lies over what it scrolls, and fades when nothing moves, unless the user wants bars that stay.
T.ScrollBar {
    id: bar

    implicitWidth: implicitContentWidth + leftPadding + rightPadding
    implicitHeight: implicitContentHeight + topPadding + bottomPadding
    padding: 3
    policy: ScrollBars.stay ? T.ScrollBar.AlwaysOn : T.ScrollBar.AsNeeded
    minimumSize: orientation === Qt.Horizontal ? 28 / Math.max(width, 28) : 28 / Math.max(height, 28)
    Accessible.ignored: true
    visible: size < 1 && policy !== T.ScrollBar.AlwaysOff

    contentItem: Rectangle {
        implicitWidth: bar.hovered || bar.pressed ? 8 : 6
        implicitHeight: implicitWidth
        radius: 4
        color: Theme.primary(bar.pressed ? 0.5 : bar.hovered ? 0.4 : 0.28)
        opacity: bar.active || bar.policy === T.ScrollBar.AlwaysOn ? 1 : 0
        Behavior on opacity { Fade { response: Motion.panel } }
    }
}
