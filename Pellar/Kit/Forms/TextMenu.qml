import QtQuick

// What the right mouse button offers in a text.
Item {
    id: area

    required property Item editor

    anchors.fill: parent

    function open(x: real, y: real) {
        editor.forceActiveFocus()
        offers.createObject(area).popup(x, y)
    }
    // Below the cursor.
    function openByKey() {
        const cursor = editor.cursorRectangle
        open(cursor.x, cursor.y + cursor.height)
    }

    TapHandler { acceptedButtons: Qt.RightButton; onTapped: point => area.open(point.position.x, point.position.y) }

    Component {
        id: offers
        PopMenu {
            onClosed: destroy()
            PopMenuItem { text: "Cut"; enabled: area.editor.selectedText !== "" && !area.editor.readOnly; onTriggered: area.editor.cut() }
            PopMenuItem { text: "Copy"; enabled: area.editor.selectedText !== ""; onTriggered: area.editor.copy() }
            PopMenuItem { text: "Paste"; enabled: area.editor.canPaste; onTriggered: if (!area.editor.takeCopied?.()) area.editor.paste() }
            PopMenuItem { text: "Select All"; enabled: area.editor.length > 0; onTriggered: area.editor.selectAll() }
        }
    }
}
