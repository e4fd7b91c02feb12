import QtQuick
import Pellar.Themes

// Stands where a page has nothing to show.
Column {
    id: nothing

    property string symbol
    property string title
    property string detail

    width: parent ? parent.width : implicitWidth
    leftPadding: 20
    rightPadding: 20
    spacing: 10
    Accessible.role: Accessible.StaticText
    Accessible.name: detail === "" ? title : title + ", " + detail

    Symbol { anchors.horizontalCenter: parent.horizontalCenter; name: nothing.symbol; size: 26; color: Theme.tertiary }
    Words {
        width: parent.width - 40
        horizontalAlignment: Text.AlignHCenter
        text: nothing.title
        font.pixelSize: Theme.callout
        color: Theme.secondary
        wrapMode: Text.Wrap
    }
    Words {
        width: parent.width - 40
        horizontalAlignment: Text.AlignHCenter
        text: nothing.detail
        font.pixelSize: Theme.caption
        color: Theme.tertiary
        wrapMode: Text.Wrap
    }
}
