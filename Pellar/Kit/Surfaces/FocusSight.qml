import QtQuick

// Scrolls a view as far as it takes to see what the keyboard has come to:    ListView { id: rows; FocusSight { view: rows } }
Item {
    id: sight

    property Flickable view: { // else the one that it stands in
        let item = parent
        while (item && !(item instanceof Flickable))
            item = item.parent
        return item
    }
    property Item rows // what holds rows: the one with the keyboard is seen whole, if there is room
    property real above: 8 // how much is seen above it
    readonly property Item focused: Window.activeFocusItem

    onFocusedChanged: look()
    Connections { // a link in a text learns later that the keyboard has come to it
        target: sight.focused
        ignoreUnknownSignals: true
        function onVisualFocusChanged() { sight.look() }
    }

    // What the keyboard is on was in sight, and has moved by so much.
    function follow(distance: real) {
        const top = focused && view ? focused.mapToItem(view, 0, 0).y - distance : -1
        if (top >= 0 && top + focused.height <= view.height)
            look()
    }
    function look() {
        if (!view || !focused?.activeFocusOnTab || ![Qt.TabFocusReason, Qt.BacktabFocusReason, undefined].includes(focused.focusReason))
            return
        let item = focused, seen = focused
        for (; item && item !== view.contentItem; item = item.parent)
            if (item.parent === rows && item.height + 16 <= view.height)
                seen = item
        if (!item)
            return
        const place = focused.mapToItem(view.contentItem, 0, 0)
        if (view.flickableDirection === Flickable.HorizontalFlick) {
            view.contentX = Math.max(0, Math.min(place.x - 8, Math.max(view.contentX, place.x + focused.width + 8 - view.width)))
            return
        }
        const top = seen.mapToItem(view.contentItem, 0, 0).y - above, bottom = top + above + seen.height + 8
        const start = view.originY - view.topMargin, end = view.originY + view.contentHeight + view.bottomMargin
        view.contentY = Math.max(start, Math.min(top, Math.max(view.contentY, Math.min(bottom, end) - view.height)))
    }
}
