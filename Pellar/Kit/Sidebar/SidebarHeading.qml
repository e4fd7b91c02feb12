import QtQuick
import Pellar.Themes

// The top of a page about one thing.
Column {
    id: heading

    property string kind
    property string symbol
    property string title
    property string detail

    width: parent ? parent.width : implicitWidth
    leftPadding: 10
    rightPadding: 10
    spacing: 4
    Accessible.role: Accessible.Heading
    Accessible.name: [kind, title, detail].filter(words => words !== "").join(", ")

    Row {
        spacing: 5
        Symbol { anchors.verticalCenter: parent.verticalCenter; name: heading.symbol; size: 10; weight: Font.DemiBold; color: Theme.secondary }
        Words {
            anchors.verticalCenter: parent.verticalCenter
            text: heading.kind
            font { pixelSize: 10; weight: Font.DemiBold }
            color: Theme.secondary
        }
    }
    Words {
        width: parent.width - 20
        text: heading.title
        font { pixelSize: 14; weight: Font.DemiBold }
        wrapMode: Text.Wrap
        maximumLineCount: 3
        elide: Text.ElideRight
    }
    Words {
        width: parent.width - 20
        visible: text !== ""
        text: heading.detail
        font.pixelSize: Theme.caption
        color: Theme.secondary
        wrapMode: Text.Wrap
    }
}
