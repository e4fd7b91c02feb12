import QtQuick
import Pellar.Markdown

// Text that can be selected, of which only the first lines are shown, or the last ones.
Item {
    property alias text: words.text
    property alias font: words.font
    property alias color: words.color
    property int lines
    property bool showsEnd

    implicitHeight: Math.min(words.implicitHeight, Math.ceil(lines * words.contentHeight / Math.max(1, words.lineCount)))
    clip: true

    SelectableText { id: words; y: parent.showsEnd ? parent.height - height : 0; width: parent.width }
}
