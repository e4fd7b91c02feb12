import QtQuick
import Pellar.Kit
import Pellar.Made
import Pellar.Themes

// A made picture, never larger than it is.
Item {
    id: view

    required property var file // a MadeFile
    required property MadeFileActions actions
    property real most: 380 // its greatest height
    property bool isCentered
    property var revision // another value looks whether the file has changed
    readonly property real scaling: Math.min(1, width / Math.max(1, picture.natural.width), most / Math.max(1, picture.natural.height))

    signal clicked()

    implicitHeight: picture.isThere ? Math.max(1, Math.round(picture.natural.height * scaling)) : words.height

    Press {
        id: button
        x: view.isCentered ? Math.round((parent.width - width) / 2) : 0
        width: Math.round(picture.natural.width * view.scaling)
        height: parent.height
        visible: picture.isThere
        corner: 8
        text: "Picture: " + view.file.name
        help: "Look at " + view.file.name
        onClicked: view.clicked()
        MadeDrag { actions: view.actions }
    }
    FileLook {
        id: picture
        x: button.x
        width: Math.max(1, button.width)
        height: parent.height
        file: view.file.content
        edge: view.most
        revision: view.revision
        radius: 8
    }
    Words {
        id: words
        x: view.isCentered ? (parent.width - width) / 2 : 0
        width: Math.min(implicitWidth, parent.width)
        visible: !picture.isThere
        text: view.file.name + (picture.isRead ? " couldn't be shown here." : "")
        font { family: Theme.monospaced; pixelSize: 12 }
        color: Theme.secondary
    }
}
