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

    implicitHeight: words.y + words.height + words.y

    StyledWords {
        id: words
        x: prose.isLead ? 16 : prose.isQuote ? 14 : prose.isItem ? marker.width + 10 : 0
        y: prose.isLead ? 5 : 0
        width: Math.min(prose.width - x, 680)
        drawn: prose.row.text
        font { pixelSize: prose.row.size; weight: prose.row.weight }
        color: prose.row.color
    }
    Loader {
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
        active: prose.isItem
        sourceComponent: Words {
            width: Math.max(24, implicitWidth)
            y: words.baselineOffset - baselineOffset
            horizontalAlignment: Text.AlignRight
            text: prose.row.mark
            font.pixelSize: text === "•" ? 19 : 15
            color: Theme.isLight ? Theme.accent : Theme.secondary
        }
    }
}
