import QtQuick
import QtQuick.Templates as T

// Takes the keyboard along between pages that share a place, and back to where it was in a page that was left. When the control that has it
// goes while its page stays, the page's first one has it:
//   KeyboardMemory { page: page; isOn: page.isShown }
Item {
    id: memory

    required property Item page
    property bool isOn
    readonly property Item focused: Window.activeFocusItem
    property Item last // had it in this page
    property int reason
    property bool isHere // it is in this page, or was until its control went
    property bool isNear // or in another one that shares the place

    function isFree(): bool { return !focused?.activeFocusOnTab } // nobody has the keyboard
    function isIn(item: Item, around: Item): bool {
        while (item && item !== around)
            item = item.parent
        return item !== null
    }
    function note() {
        if (isFree() || isIn(focused, T.Overlay.overlay)) // a menu or a question gives it back
            return
        isHere = isIn(focused, page)
        isNear = isIn(focused, page.parent)
        if (isHere)
            last = focused
        if (isNear)
            reason = focused.focusReason ?? Qt.OtherFocusReason
    }
    function goOn() {
        if (isOn && isHere && isFree() && !isIn(last, page))
            begin()
    }
    function come() {
        if (!isOn || !isNear || !isFree())
            return
        if (last?.visible && last.enabled)
            last.forceActiveFocus(reason)
        else
            begin()
    }
    function begin() {
        const first = page.nextItemInFocusChain()
        if (isIn(first, page))
            first.forceActiveFocus(reason)
    }

    onFocusedChanged: {
        note()
        Qt.callLater(note) // by then it knows how the keyboard came to it
        Qt.callLater(goOn)
    }
    onLastChanged: Qt.callLater(goOn)
    onIsOnChanged: if (isOn) Qt.callLater(come)
}
