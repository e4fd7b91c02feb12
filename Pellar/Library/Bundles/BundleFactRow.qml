import QtQuick
import Pellar.Kit
import Pellar.Themes

// Something to know about a bundle, on one line. It is a button when there is something to open.
Press {
    id: row

    required property var fact // a BundleFact
    readonly property bool isButton: fact.link !== ""

    text: fact.text
    hoverEnabled: isButton
    focusPolicy: isButton ? Qt.TabFocus : Qt.NoFocus
    spokenRole: isButton ? Accessible.Button : Accessible.StaticText
    Accessible.description: fact.note
    contentItem: Item {
        implicitHeight: Math.max(words.height, 18)
        Symbol { width: 16; y: (words.height / words.lineCount - height) / 2; name: row.fact.symbol; size: 11; weight: Font.Medium; color: Theme.tertiary }
        Words {
            id: words
            x: 25
            width: Math.min(implicitWidth, parent.width - x)
            text: row.fact.text
            wrapMode: Text.Wrap
            maximumLineCount: 2
            elide: Text.ElideRight
        }
        Words {
            x: words.x + words.width + 9
            y: words.baselineOffset - baselineOffset
            width: Math.max(0, parent.width - x)
            text: row.fact.note
            font.pixelSize: 12
            color: Theme.secondary
        }
    }
    background: Rectangle { anchors.margins: -4; radius: 6; color: Theme.primary(row.isButton && row.isUnderPointer ? 0.06 : 0) }
}
