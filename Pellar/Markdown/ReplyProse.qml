import QtQuick
import Pellar.Markdown
import Pellar.Themes

// A heading, a paragraph, a quote or an item of a list.
Item {
    id: prose

    required property var row
    property alias follow: words.follow
    readonly property bool isLead: row.kind === ReplyPart.Lead
    readonly property bool isQuote: row.kind === ReplyPart.Quote
    readonly property bool isItem: row.kind === ReplyPart.Item
    readonly property real inset: isLead ? 16 : isQuote ? 14 : isItem ? marker.width + 10 : 0
    // What is read from right to left has its marks and its indent on the right.
    readonly property bool isMirrored: words.effectiveHorizontalAlignment === TextEdit.AlignRight
    readonly property real edge: Math.min(width + row.indent, 680) - 2 * row.indent

    implicitHeight: words.y + words.height + words.y

    StyledWords {
        id: words
        x: prose.isMirrored ? 0 : prose.inset
        y: prose.isLead ? 5 : 0
        width: prose.isMirrored ? prose.edge - prose.inset : Math.min(prose.width - x, 680)
        drawn: prose.row.text
        font { pixelSize: prose.row.size; weight: prose.row.weight }
        color: prose.row.color
    }
    Loader {
        x: prose.isMirrored ? prose.edge - width : 0
        active: prose.isLead || prose.isQuote
        sourceComponent: Rectangle {
            width: 3
            height: prose.height
            radius: 1.5
            color: prose.isLead ? Theme.accent : Theme.isLight ? Qt.alpha(Theme.accent, 0.6) : Theme.tertiary
        }
    }
    Loader {
        id: marker
        x: prose.isMirrored ? prose.edge - width : 0
        active: prose.isItem
        sourceComponent: Words {
            width: Math.max(24, implicitWidth)
            y: words.baselineOffset - baselineOffset
            horizontalAlignment: prose.isMirrored ? Text.AlignLeft : Text.AlignRight
            text: prose.row.mark
            font.pixelSize: text === "•" ? 19 : 15
            color: Theme.isLight ? Theme.accentInk : Theme.secondary
        }
    }
}
