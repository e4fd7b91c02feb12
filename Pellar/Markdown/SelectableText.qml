import QtQuick
import Pellar.Kit
import Pellar.Markdown
import Pellar.Themes

// Text that can be selected but not changed. Its links open, unless `follow` takes them elsewhere. The Tab key goes from link to link, and
// Return opens the one that it has come to.
TextEdit {
    id: edit

    property var follow: link => Links.open(link)
    property bool isComplete
    property bool hasLinks
    property int focusReason
    readonly property bool visualFocus: activeFocus && (focusReason === Qt.TabFocusReason || focusReason === Qt.BacktabFocusReason)

    // The selection shows which one the keyboard is on.
    function goTo(link: var) { select(link.start, link.end) }
    function open(event: var) {
        const link = TextLinks.next(textDocument, selectionStart, true)
        event.accepted = visualFocus && link.address !== "" && link.start === selectionStart && link.end === selectionEnd
        if (event.accepted)
            linkActivated(link.address)
    }

    readOnly: true
    selectByMouse: true
    wrapMode: TextEdit.Wrap
    textFormat: TextEdit.PlainText
    font { family: Qt.application.font.family; pixelSize: 15 }
    color: Theme.ink
    selectionColor: Qt.alpha(Theme.accent, 0.35)
    selectedTextColor: color
    Accessible.role: Accessible.StaticText
    Accessible.name: isComplete ? getText(0, length).replace(/[\u2028\u2029]/g, "\n") : "" // what is filled in earlier isn't told of
    Component.onCompleted: {
        isComplete = true
        Shortcuts.letThrough(edit)
    }
    onLinkActivated: link => follow(link)
    activeFocusOnTab: hasLinks
    onVisualFocusChanged: if (visualFocus) goTo(TextLinks.next(textDocument, focusReason === Qt.TabFocusReason ? 0 : length, focusReason === Qt.TabFocusReason))
    Keys.onReturnPressed: event => open(event)
    Keys.onEnterPressed: event => open(event)

    // Its words may name another place than the one that it leads to.
    onHoveredLinkChanged: {
        const address = hoveredLink.length > 300 ? hoveredLink.slice(0, 300) + "…" : hoveredLink
        Tips.hover(place, address, /^(https?|mailto):/i.test(address))
    }
    HoverHandler {
        cursorShape: edit.hoveredLink ? Qt.PointingHandCursor : Qt.IBeamCursor
        onPointChanged: if (!Tips.tip.visible) place.at = point.position
    }
    Item { id: place; property point at; x: at.x; y: at.y; height: 12 }
    TextMenu { editor: edit }
    Loader {
        active: edit.visualFocus
        sourceComponent: Item {
            component Step: KeyAnswer {
                required property bool isForward
                readonly property var next: TextLinks.next(edit.textDocument, isForward ? edit.selectionEnd : edit.selectionStart, isForward)
                enabled: next.address !== "" // else the key goes on to what comes after the text
                onPressed: edit.goTo(next)
            }
            Step { key: Qt.Key_Tab; isForward: true }
            Step { key: Qt.Key_Backtab; isForward: false }
        }
    }
}
