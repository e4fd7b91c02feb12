import QtQuick
import Pellar.Themes

// What lies behind a row or a card of the chart.
Rectangle {
    property bool isChosen
    property bool isUnderPointer

    radius: 10
    color: isChosen ? Qt.alpha(Theme.accent, Theme.isLight ? 0.18 : 0.3) : Theme.primary(isUnderPointer ? 0.07 : 0.04)
    Behavior on opacity { Fade { response: Motion.small } }
}
