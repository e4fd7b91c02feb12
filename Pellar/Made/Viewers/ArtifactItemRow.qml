import QtQuick
import Pellar.Chat
import Pellar.Kit
import Pellar.Made

// A made thing in a short list: a click opens it, and its file can be dragged out of the program.
SidebarItemRow {
    id: item

    required property var row // an Artifact
    required property date now
    property var revision // another value looks whether its file has changed

    text: row.title
    detail: row.kindTitle + " · " + ChatText.ago(row.at, now)
    help: row.title
    isButton: true
    file: row.dragged

    ArtifactLook { anchors.fill: parent; artifact: item.row; side: 30; isSmall: true; radius: 7; revision: item.revision }
}
