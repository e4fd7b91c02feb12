import QtQuick
import Pellar.Themes

// A small explanation.
Words {
    width: parent ? parent.width : implicitWidth
    leftPadding: 10
    rightPadding: 10
    topPadding: 6
    bottomPadding: 6
    font.pixelSize: Theme.caption
    color: Theme.tertiary
    wrapMode: Text.Wrap
    Accessible.role: Accessible.StaticText
    Accessible.name: text
}
