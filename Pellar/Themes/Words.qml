import QtQuick
import Pellar.Themes

// Text as it stands: nothing in it is taken for markup, and a name in Arabic stands where one in English would.
Text {
    id: words

    color: Theme.ink
    textFormat: Text.PlainText
    horizontalAlignment: Text.AlignLeft
    elide: wrapMode === Text.NoWrap ? Text.ElideRight : Text.ElideNone
    maximumLineCount: wrapMode === Text.NoWrap ? 1 : 1e6 // a file's name may have a line break
    Component.onCompleted: if (SpokenWords.areHeard) SpokenWords.speak(words)
}
