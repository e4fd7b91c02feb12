import QtQuick
import QtQuick.Templates as T
import Pellar.Themes

// A menu that opens at the pointer (`popup()`) or below its parent (`open()`).
T.Menu {
    id: menu

    readonly property KeyboardLoan loan: KeyboardLoan { target: menu }

    implicitWidth: Math.max(160, contentWidth + leftPadding + rightPadding)
    implicitHeight: contentHeight + topPadding + bottomPadding
    padding: 5
    margins: 6
    overlap: 4
    delegate: PopMenuItem { }

    contentItem: ListView {
        implicitHeight: contentHeight
        implicitWidth: {
            let widest = 0
            for (let at = 0; at < menu.count; ++at)
                widest = Math.max(widest, menu.itemAt(at).implicitWidth)
            return widest
        }
        model: menu.contentModel
        interactive: contentHeight > height
        boundsBehavior: Flickable.StopAtBounds
        clip: interactive
        currentIndex: menu.currentIndex
        T.ScrollBar.vertical: ScrollBar { }
    }
    background: CardSurface { radius: 10 }
    enter: Transition { Fade { property: "opacity"; from: 0; to: 1; response: Motion.small } }
    exit: Transition { Fade { property: "opacity"; to: 0; response: Motion.small } }
}
