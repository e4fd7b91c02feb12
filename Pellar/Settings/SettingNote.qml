import QtQuick
import Pellar.Themes

// Explains a setting, on as many lines as it needs.
Words {
    width: parent ? parent.width : implicitWidth
    font.pixelSize: Theme.caption
    color: Theme.secondary
    wrapMode: Text.Wrap
    Accessible.role: Accessible.StaticText
    Accessible.name: text
}
