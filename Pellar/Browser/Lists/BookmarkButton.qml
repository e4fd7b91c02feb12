import QtQuick
import QtQuick.Layouts
import Pellar.Kit
import Pellar.Themes

// A bookmark or a folder of them: a button on the bar, or a row in a folder. It can be dragged, and takes what is dropped on it.
Press {
    id: button

    required property var bookmark
    property string dragged // the text that it is while it is dragged
    property bool isRow
    readonly property bool isFolder: bookmark.children !== undefined

    signal dropped(string text, real x)
    signal menuWanted()

    text: bookmark.title
    help: bookmark.url !== undefined ? bookmark.address : (bookmark.children?.length ?? 0) + " bookmarks"

    Drag.dragType: Drag.Automatic
    Drag.supportedActions: Qt.MoveAction
    Drag.mimeData: ({ "text/plain": dragged })

    MouseArea {
        anchors.fill: parent
        preventStealing: true
        drag.target: Item { }
        drag.onActiveChanged: button.Drag.active = drag.active // until the drop
        onPressed: {
            Tips.hover(button, button.help, false)
            button.grabToImage(picture => button.Drag.imageSource = picture.url)
        }
        onClicked: button.clicked()
    }
    MenuCall { onCalled: button.menuWanted() }
    DropArea {
        anchors.fill: parent
        onDropped: drop => button.dropped(drop.text, drop.x)
    }

    contentItem: Item {
        implicitWidth: Math.min(face.implicitWidth + 16, 170)
        implicitHeight: button.isRow ? 28 : 24
        RowLayout {
            id: face
            anchors { fill: parent; leftMargin: 8; rightMargin: 8 }
            spacing: 5
            Symbol { name: button.isFolder ? "folder" : "globe"; size: 10; color: Theme.secondary }
            Words { Layout.fillWidth: true; text: button.text; font.pixelSize: 12 }
            Symbol { visible: button.isFolder; name: "chevron.down"; size: 7.5; weight: Font.Bold; color: Theme.tertiary }
        }
    }
    background: Rectangle { radius: 6; color: Theme.primary(button.isUnderPointer ? 0.1 : 0) }
}
