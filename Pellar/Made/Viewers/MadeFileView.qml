import QtQuick
import Pellar.Kit
import Pellar.Made
import Pellar.Themes

// A made picture, film or sound where a chat speaks of it. A document shows nothing here.
Item {
    id: view

    required property var file // a MadeFile
    property string tool // that made it
    property MadeShown shown: null // the chat's place for the page of a made thing
    property real most: 380 // the greatest height of a picture or film
    property bool isCentered
    // A creation's file is made anew without a step of its own.
    readonly property string revision: file.version + " " + (shown?.artifacts.readings ?? 0)

    function look() {
        if (shown && !Previews.canShow(file.content))
            shown.show(file, tool)
        else
            Previews.show(file.content, file.name)
    }

    implicitHeight: shownFile.height

    MadeFileActions { id: hand; content: view.file.content; name: view.file.name }
    Loader {
        id: shownFile
        width: parent.width
        sourceComponent: [picture, film, sound, null][view.file.kind]
    }
    MouseArea { anchors.fill: parent; acceptedButtons: Qt.RightButton; onClicked: menu.popup() } // a handler would let the press through
    PopMenu {
        id: menu
        PopMenuItem { text: "Open"; onTriggered: hand.open() }
        PopMenuItem { text: "Show in " + Wording.fileBrowser; onTriggered: hand.show(view.file.path) }
    }

    Component {
        id: picture
        MadePicture { file: view.file; revision: view.revision; actions: hand; most: view.most; isCentered: view.isCentered; onClicked: view.look() }
    }
    Component { id: film; MadeVideo { file: view.file.content; revision: view.revision; name: view.file.name; most: view.most; isCentered: view.isCentered } }
    Component { id: sound; MadeSound { file: view.file.content; name: view.file.name; actions: hand } }
}
