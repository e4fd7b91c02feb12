import QtQuick
import Pellar.Themes

// Stands above a list.
Words {
    width: parent ? parent.width : implicitWidth
    leftPadding: 8
    rightPadding: 8
    bottomPadding: 2
    font { pixelSize: 10; weight: Font.DemiBold; letterSpacing: 0.9 }
    color: Theme.tertiary
    Accessible.role: Accessible.Heading
    Accessible.name: text
}
