pragma Singleton
import QtQuick

// Scrolls a view by the keys with which pages are read:    Keys.onPressed: event => event.accepted = PageKeys.turn(event, view)
QtObject {
    // Page Up, Page Down, Home and End. False when the key is another one, or there is nothing to scroll.
    function turn(event: var, view: Flickable): bool {
        return scroll(event, view, {
            [Qt.Key_PageDown]: view.height - 40,
            [Qt.Key_PageUp]: 40 - view.height,
            [Qt.Key_Home]: -Infinity,
            [Qt.Key_End]: Infinity
        })
    }
    // All of them, for a page in which nothing else needs any.
    function read(event: var, view: Flickable): bool {
        const next = view.height - 40
        return scroll(event, view, {
            [Qt.Key_PageDown]: next,
            [Qt.Key_PageUp]: -next,
            [Qt.Key_Space]: event.modifiers & Qt.ShiftModifier ? -next : next,
            [Qt.Key_Down]: 40,
            [Qt.Key_Up]: -40,
            [Qt.Key_Home]: -Infinity,
            [Qt.Key_End]: Infinity
        })
    }

    function scroll(event: var, view: Flickable, ways: var): bool {
        const start = view.originY - view.topMargin, end = Math.max(start, view.originY + view.contentHeight + view.bottomMargin - view.height)
        if (!(event.key in ways) || end === start)
            return false
        if (event.key === Qt.Key_Home && view.positionViewAtBeginning)
            view.positionViewAtBeginning()
        else if (event.key === Qt.Key_End && view.positionViewAtEnd)
            view.positionViewAtEnd()
        else
            view.contentY = Math.max(start, Math.min(view.contentY + ways[event.key], end))
        return true
    }
}
