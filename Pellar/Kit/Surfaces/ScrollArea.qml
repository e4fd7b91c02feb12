import QtQuick
import QtQuick.Templates as T
import Pellar.Kit

// Lets what is put into it scroll up and down when it is too tall.
Flickable {
    id: area

    default property alias content: content.data
    readonly property Item focused: Window.activeFocusItem

    // Scrolls as far as it takes to see what the keyboard has come to.
    function reveal(item: Item) {
        let above = item
        while (above && above !== content)
            above = above.parent
        if (!above)
            return
        const top = item.mapToItem(content, 0, 0).y - 8, bottom = top + item.height + 16
        contentY = Math.max(0, Math.min(top, Math.max(contentY, Math.min(bottom, contentHeight) - height)))
    }

    onFocusedChanged: if (focused?.activeFocusOnTab && [Qt.TabFocusReason, Qt.BacktabFocusReason, undefined].includes(focused.focusReason)) reveal(focused)
    contentWidth: width
    contentHeight: content.height
    implicitHeight: content.height
    clip: true
    boundsBehavior: Flickable.StopAtBounds
    T.ScrollBar.vertical: ScrollBar { }

    FingerDrag { }

    Item { id: content; width: area.width; height: childrenRect.height }
}
