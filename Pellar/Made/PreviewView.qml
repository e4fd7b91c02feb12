import QtQuick
import QtQuick.Templates as T
import Pellar.Kit
import Pellar.Made
import Pellar.Markdown
import Pellar.Themes

// The window in which a file is looked at: a picture, a page, the sheets of a document, a text, a film or a sound.
Rectangle {
    id: view

    property string name // under which the user knows the file
    property alias file: preview.file

    color: Theme.values.ground.colour

    Preview { id: preview }
    KeyAnswer { key: Qt.Key_Escape; onPressed: view.Window.window.close() }
    focus: true
    Keys.onPressed: event => event.accepted = scroll(event) || play(event)

    function scroll(event: var): bool {
        const page = shown.item?.page ?? shown.item
        return page instanceof Flickable && PageKeys.read(event, page)
    }
    function play(event: var): bool {
        const player = shown.item?.player
        if (event.key === Qt.Key_Space && player)
            player.toggle()
        return event.key === Qt.Key_Space && player !== undefined
    }

    Loader {
        id: shown
        anchors.fill: parent
        active: view.file !== ""
        sourceComponent: {
            switch (preview.kind) {
            case PreviewKind.Picture:
            case PreviewKind.Drawing:
            case PreviewKind.Page:
                return picture
            case PreviewKind.Paper:
            case PreviewKind.Office:
                return preview.isRead ? sheets : waiting
            case PreviewKind.Text:
                return !preview.isRead ? waiting : preview.text === undefined ? nothing : preview.isMarkdown ? markdown : raw
            case PreviewKind.Film:
                return film
            case PreviewKind.Sound:
                return sound
            }
            return nothing
        }
    }

    Component { id: waiting; Item { Spinner { anchors.centerIn: parent } } }
    Component {
        id: nothing
        Notice { symbol: "eye"; title: view.name; words: "This file can't be looked at here." }
    }
    Component {
        id: picture
        Item {
            FileLook {
                id: look
                anchors { fill: parent; margins: 16 }
                file: view.file
                edge: 1400
            }
            Spinner { anchors.centerIn: parent; visible: !look.isRead }
            Loader { anchors.fill: parent; active: look.isRead && !look.isThere; sourceComponent: nothing }
        }
    }
    Component {
        id: sheets
        Item {
            readonly property alias page: sheet
            ListView {
                id: sheet
                anchors.fill: parent
                visible: count > 0
                model: preview.pages
                boundsBehavior: Flickable.StopAtBounds
                spacing: 14
                header: Item { height: 16 }
                footer: Item { height: 16 }
                T.ScrollBar.vertical: ScrollBar { }
                delegate: Rectangle {
                    required property size modelData
                    required property int index
                    x: Math.round((ListView.view.width - width) / 2)
                    width: Math.min(ListView.view.width - 32, 900)
                    height: Math.round(width * modelData.height / Math.max(1, modelData.width))
                    color: "white"
                    border.color: Theme.primary(0.14)
                    FileLook { anchors.fill: parent; file: view.file; page: parent.index; edge: 900 }
                }
            }
            Loader { anchors.fill: parent; active: preview.pages.length === 0; sourceComponent: nothing }
        }
    }
    component Cut: Item {
        width: ListView.view ? ListView.view.width : 0
        height: 24 + (preview.isCut ? 30 : 0)
        Words { x: 28; y: 14; visible: preview.isCut; text: "Only the beginning of this file is shown."; font.pixelSize: 12; color: Theme.secondary }
    }
    Component {
        id: markdown
        ReplyPage { text: preview.text[0] ?? ""; room: width - 56; header: Item { height: 24 } footer: Cut { } }
    }
    Component {
        id: raw
        ListView {
            id: lines
            model: preview.text
            boundsBehavior: Flickable.StopAtBounds
            cacheBuffer: 600
            T.ScrollBar.vertical: ScrollBar { }
            header: Item { height: 24 }
            footer: Cut { }
            delegate: SelectableText {
                required property string modelData
                x: 28
                width: lines.width - 56
                text: modelData
                font { family: Theme.monospaced; pixelSize: 12 }
            }
        }
    }
    Component {
        id: film
        Item {
            readonly property alias player: video
            MadeVideo { id: video; anchors { left: parent.left; right: parent.right; margins: 16; verticalCenter: parent.verticalCenter } file: view.file; name: view.name; most: parent.height - 32; isCentered: true }
        }
    }
    Component {
        id: sound
        Item {
            readonly property alias player: line
            MadeFileActions { id: hand; content: view.file; name: view.name }
            MadeSound { id: line; anchors.centerIn: parent; width: Math.min(parent.width - 32, 420); file: view.file; name: view.name; actions: hand }
        }
    }
}
