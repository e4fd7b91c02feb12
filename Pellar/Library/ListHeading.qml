import QtQuick
import Pellar.Themes

// Stands above a group of rows.
Item {
    id: heading

    property string title
    property string symbol

    width: parent ? parent.width : implicitWidth
    implicitHeight: 14 + words.implicitHeight
    Accessible.role: Accessible.Heading
    Accessible.name: title

    Symbol { id: mark; x: 8; anchors.verticalCenter: words.verticalCenter; name: heading.symbol; size: 10; weight: Font.DemiBold; color: Theme.secondary }
    Words {
        id: words
        anchors { left: mark.right; leftMargin: 5; right: parent.right; rightMargin: 8 }
        y: 10
        text: heading.title.toUpperCase()
        font { pixelSize: 10; weight: Font.DemiBold; letterSpacing: 0.7 }
        color: Theme.secondary
        Accessible.ignored: true
    }
}
