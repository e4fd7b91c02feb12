import QtQuick
import Pellar.Kit
import Pellar.Markdown
import Pellar.Themes

// Text that can be selected but not changed. Its links open, unless `follow` takes them elsewhere.
TextEdit {
    id: edit

    property var follow: link => Links.open(link)
    property bool isComplete

    readOnly: true
    selectByMouse: true
    wrapMode: TextEdit.Wrap
    textFormat: TextEdit.PlainText
    font { family: Qt.application.font.family; pixelSize: 15 }
    color: Theme.ink
    selectionColor: Qt.alpha(Theme.accent, 0.35)
    selectedTextColor: color
    Accessible.role: Accessible.StaticText
    Accessible.name: isComplete ? getText(0, length) : "" // what is filled in earlier isn't told of
    Component.onCompleted: {
        isComplete = true
        Shortcuts.letThrough(edit)
    }
    onLinkActivated: link => follow(link)

    HoverHandler { cursorShape: edit.hoveredLink ? Qt.PointingHandCursor : Qt.IBeamCursor }
    TextMenu { editor: edit }
}
