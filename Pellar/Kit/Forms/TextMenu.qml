import QtQuick

// What the right mouse button offers in a text.
Item {
    id: menu

    required property Item editor

    anchors.fill: parent

    TapHandler {
        acceptedButtons: Qt.RightButton
        onTapped: point => {
            menu.editor.forceActiveFocus()
            offers.createObject(menu).popup(point.position.x, point.position.y)
        }
    }

    Component {
        id: offers
        PopMenu {
            onClosed: destroy()
            PopMenuItem { text: "Cut"; enabled: menu.editor.selectedText !== "" && !menu.editor.readOnly; onTriggered: menu.editor.cut() }
            PopMenuItem { text: "Copy"; enabled: menu.editor.selectedText !== ""; onTriggered: menu.editor.copy() }
            PopMenuItem { text: "Paste"; enabled: menu.editor.canPaste; onTriggered: menu.editor.paste() }
            PopMenuItem { text: "Select All"; enabled: menu.editor.length > 0; onTriggered: menu.editor.selectAll() }
        }
    }
}
