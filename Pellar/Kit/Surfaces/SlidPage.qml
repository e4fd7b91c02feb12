import QtQuick
import Pellar.Kit
import Pellar.Themes

// One of several pages that lie side by side and are shown in one place, as a list and what it leads to: while it isn't shown, it
// stands a little to its own side.
//   SlidPage { at: 0; shown: panel.page; List { anchors.fill: parent } }    SlidPage { at: 1; shown: panel.page; … }
Resident {
    id: page

    required property int at
    required property int shown

    isShown: at === shown
    response: Motion.isReduced ? Motion.small : Motion.selection
    transform: Translate {
        x: Motion.isReduced ? 0 : 22 * Math.sign(page.at - page.shown)
        Behavior on x { Spring { response: Motion.selection } }
    }
}
