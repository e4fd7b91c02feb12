import QtQuick
import Pellar.Kit
import Pellar.Themes

// A file that is given to a piece of work.
Rectangle {
    id: row

    required property string file
    readonly property string name: file.slice(file.lastIndexOf("/") + 1)

    signal removed()

    width: parent ? parent.width : implicitWidth
    height: 28
    radius: 7
    color: Theme.primary(0.05)

    HoverHandler { onHoveredChanged: Tips.hover(row, row.file, hovered) }
    Symbol {
        id: icon
        x: 10
        width: 16
        anchors.verticalCenter: parent.verticalCenter
        name: /\.(png|jpe?g|gif|webp|heic|svg|bmp|tiff?)$/i.test(row.name) ? "photo" : "doc.text"
        size: 12
        color: Theme.accentInk
    }
    Words {
        anchors { left: icon.right; leftMargin: 8; right: remove.left; rightMargin: 8; verticalCenter: parent.verticalCenter }
        text: row.name
        font.pixelSize: 12
        elide: Text.ElideMiddle
    }
    Press {
        id: remove
        anchors { right: parent.right; rightMargin: 6; verticalCenter: parent.verticalCenter }
        help: "Don't give this file"
        Accessible.name: "Don't give " + row.name
        onClicked: row.removed()
        contentItem: Item {
            implicitWidth: 20
            implicitHeight: 20
            Symbol { anchors.centerIn: parent; name: "xmark.circle.fill"; size: 12; color: Theme.secondary }
        }
    }
}
