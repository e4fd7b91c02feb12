import QtQuick
import Pellar.Kit
import Pellar.Themes

// One of several pages that lie side by side and are shown in one place, as a list and what it leads to: while it isn't shown, it
// stands a little to its own side. The keyboard goes along from page to page, and back to where it was.
//   SlidPage { at: 0; shown: panel.page; List { anchors.fill: parent } }    SlidPage { at: 1; shown: panel.page; … }
Resident {
    id: page

    required property int at
    required property int shown

    readonly property Item focused: Window.activeFocusItem
    readonly property bool isSeen: focused?.visualFocus ?? false
    property Item last // had the keyboard here
    property bool wasSeen // and showed it
    property bool isLeft // it had it until the page went
    property bool isAwaited // the page takes it as soon as it can be seen

    function isWithin(item: Item, other: Item): bool {
        while (item && item !== other)
            item = item.parent
        return item !== null
    }
    function handOn() {
        if (isShown || !isLeft)
            return
        isLeft = false
        for (let at = 0; at < parent.children.length; ++at)
            if (parent.children[at] instanceof SlidPage && parent.children[at].isShown)
                parent.children[at].take(wasSeen)
    }
    function take(shows: bool) {
        wasSeen = shows
        isAwaited = !visible
        if (isAwaited)
            return
        const next = last?.visible && last.enabled ? last : nextItemInFocusChain()
        if (isWithin(next, page))
            next.forceActiveFocus(shows ? Qt.TabFocusReason : Qt.OtherFocusReason)
    }

    isShown: at === shown
    response: Motion.isReduced ? Motion.small : Motion.selection
    onShownChanged: Qt.callLater(handOn)
    onVisibleChanged: if (visible && isAwaited) take(wasSeen)
    onIsSeenChanged: if (isSeen && isWithin(focused, page)) wasSeen = true
    onFocusedChanged: {
        if (isWithin(focused, page)) {
            last = focused
            wasSeen = isSeen
            isLeft = true
        } else if (focused && !isWithin(page, focused)) { // else nobody has it
            isLeft = false
            isAwaited = false
        }
    }
    transform: Translate {
        x: Motion.isReduced ? 0 : 22 * Math.sign(page.at - page.shown)
        Behavior on x { Spring { response: Motion.selection } }
    }
}
