import QtQuick

// Gives the keyboard back to whoever had it before a popup opened: the toolkit leaves it with nobody.
//   readonly property KeyboardLoan loan: KeyboardLoan { target: popup }
Connections {
    property Item before
    property bool isShown // whoever had it showed that

    function holder(): Item {
        return target.parent ? target.parent.Window.activeFocusItem : null
    }
    function onAboutToShow() {
        before = holder()
        isShown = before !== null && before.visualFocus === true
    }
    function onClosed() {
        const now = holder() // somebody may have taken it meanwhile
        if (before && target.parent && (!now || now === target.parent.Window.contentItem))
            before.forceActiveFocus(isShown ? Qt.TabFocusReason : Qt.PopupFocusReason)
    }
}
