import QtQuick
import Pellar.Themes

// The beginning and the end of a key, with as many full stops between them as there is room for.
Words {
    id: line

    property var glimpse
    property var lengths // of the full stops, the largest first

    font.family: Theme.monospaced
    elide: Text.ElideNone
    text: {
        const texts = lengths.map(length => glimpse.start + ".".repeat(length) + glimpse.end)
        return texts.find(text => metrics.advanceWidth(text) <= width) ?? texts[texts.length - 1]
    }
    Accessible.role: Accessible.StaticText

    FontMetrics { id: metrics; font: line.font }
}
