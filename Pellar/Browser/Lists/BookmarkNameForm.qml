import QtQuick
import Pellar.Browser
import Pellar.Kit

// Gives a bookmark or a folder another name.
FormPanel {
    id: form

    required property BookmarkShelf bookmarks
    required property var bookmark

    signal done()

    implicitWidth: 340
    symbol: bookmark.children !== undefined ? "folder" : "globe"
    title: bookmark.children !== undefined ? "Name the Folder" : "Rename the Bookmark"
    action: "Save"
    onCancel: done()
    onAct: {
        bookmarks.rename(bookmark.id, name.text)
        done()
    }
    Component.onCompleted: {
        name.forceActiveFocus()
        name.selectAll()
    }

    Field { id: name; width: parent.width; placeholderText: "Name"; text: form.bookmark.title }
}
