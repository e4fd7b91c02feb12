import QtQuick
import Pellar.Markdown

// Text whose stretches may look differently.
SelectableText {
    id: words

    property var drawn // a DrawnText
    property real spacing: 5 // between two lines

    bottomPadding: -spacing // the last line has none below it

    hasLinks: fill.hasLinks
    TextFill { id: fill; document: words.textDocument; text: words.drawn; lineSpacing: words.spacing; wraps: words.wrapMode !== TextEdit.NoWrap }
}
