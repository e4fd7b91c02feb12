import QtQuick
import Pellar.Themes

// Text as it stands: nothing in it is taken for markup.
Text {
    color: Theme.ink
    textFormat: Text.PlainText
    elide: wrapMode === Text.NoWrap ? Text.ElideRight : Text.ElideNone
}
