import QtQuick
import QtQuick.Layouts
import QtQuick.Templates as T
import Pellar.Browser
import Pellar.Kit
import Pellar.Themes

// Finds a page where the user has been.
Column {
    id: list

    required property BrowserHistory history
    property bool isOpen
    property var found: []

    signal opened(url link)

    function find() { found = isOpen ? history.found(words.text, 60) : [] }

    width: 380
    onIsOpenChanged: {
        words.clear()
        find()
        if (isOpen)
            words.forceActiveFocus(Qt.PopupFocusReason)
    }
    Connections { target: list.history; function onChanged() { list.find() } }

    RowLayout {
        x: 14
        width: parent.width - 28
        height: 38
        spacing: 8
        Field { id: words; Layout.fillWidth: true; isPlain: true; placeholderText: "Search history"; onTextEdited: list.find() }
        PanelTextButton { visible: !list.history.isEmpty; text: "Clear"; onClicked: list.history.clear() }
    }
    Rectangle { width: parent.width; height: 1; color: Theme.primary(0.14) }
    ListView {
        id: rows
        width: parent.width
        height: Math.min(contentHeight, 420)
        visible: count > 0
        model: list.found
        spacing: 2
        clip: true
        boundsBehavior: Flickable.StopAtBounds
        header: Item { height: 6 }
        footer: Item { height: 6 }
        T.ScrollBar.vertical: ScrollBar { }
        FingerDrag { }
        RowKeys { view: rows }
        delegate: Press {
            id: row
            required property var modelData
            x: 6
            width: rows.width - 12
            height: 38
            text: title.text
            onClicked: list.opened(modelData.url)
            contentItem: RowLayout {
                spacing: 8
                Column {
                    Layout.fillWidth: true
                    Layout.leftMargin: 10
                    spacing: 1
                    Words { id: title; width: parent.width; text: list.history.titleOf(row.modelData); font.pixelSize: 13 }
                    Words { width: parent.width; text: row.modelData.address; font.pixelSize: 10; color: Theme.secondary; elide: Text.ElideMiddle }
                }
                Words { Layout.rightMargin: 10; text: list.history.when(row.modelData); font.pixelSize: 10; color: Theme.secondary }
            }
            background: Rectangle { radius: 6; color: Theme.primary(row.isUnderPointer ? 0.08 : 0) }
        }
    }
    Words {
        visible: rows.count === 0
        padding: 10
        text: list.history.isEmpty ? "Pages you go to are listed here." : "No page by that name."
        font.pixelSize: 12
        color: Theme.secondary
    }
}
