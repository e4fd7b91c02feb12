import QtQuick
import Pellar.Themes

// Says what went wrong, and takes no room while nothing did.
Words {
    width: parent ? parent.width : implicitWidth
    visible: text !== ""
    font.pixelSize: Theme.caption
    color: Theme.secondary
    wrapMode: Text.Wrap
    Accessible.role: Accessible.AlertMessage
    Accessible.name: text
}
