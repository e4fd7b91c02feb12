import QtQuick
import Pellar.Themes

// Rows of the panel under a title.
Column {
    id: group

    property string title

    width: parent ? parent.width : implicitWidth
    spacing: 4

    Words {
        leftPadding: 8
        rightPadding: 8
        text: group.title.toUpperCase()
        font { pixelSize: 10; weight: Font.DemiBold; letterSpacing: 0.9 }
        color: Theme.primary(0.42)
        Accessible.role: Accessible.Heading
        Accessible.name: group.title
    }
}
