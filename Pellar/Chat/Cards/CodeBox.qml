import QtQuick
import QtQuick.Templates as T
import Pellar.Chat
import Pellar.Kit
import Pellar.Markdown
import Pellar.Themes

// Raw text in a box, as high as some of its lines. Where `scrolls`, the rest can be scrolled to; otherwise it is cut off.
Box {
    id: box

    property string text
    property int lines
    property bool scrolls

    implicitHeight: Math.min(words.height, Math.ceil(lines * words.lineHeight - words.spacing)) + 18
    radius: 8
    fill: Theme.paper
    line: Theme.primary(0.07)
    onTextChanged: view.contentY = 0 // another text is read from its beginning

    Flickable {
        id: view
        anchors { fill: parent; topMargin: 9; bottomMargin: 9 }
        contentHeight: words.height
        interactive: box.scrolls && contentHeight > height
        boundsBehavior: Flickable.StopAtBounds
        clip: true
        T.ScrollBar.vertical: ScrollBar { policy: parent.interactive ? T.ScrollBar.AlwaysOn : T.ScrollBar.AlwaysOff }

        StyledWords {
            id: words
            readonly property real lineHeight: contentHeight / Math.max(1, lineCount)
            x: 12
            width: box.width - 24
            drawn: ChatText.plain(box.text)
            spacing: 3
            font { family: Theme.monospaced; pixelSize: 12; preferShaping: false }
        }
    }
}
