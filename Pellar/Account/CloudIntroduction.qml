import QtQuick
import Pellar.Themes

// Says what a page of the cloud account is for.
Column {
    property string title
    property string words

    width: parent ? parent.width : implicitWidth
    spacing: 6
    Words {
        width: parent.width
        text: parent.title
        font { pixelSize: 15; weight: Font.DemiBold }
        wrapMode: Text.Wrap
        Accessible.role: Accessible.Heading
        Accessible.name: text
    }
    Words { width: parent.width; visible: text !== ""; text: parent.words; color: Theme.secondary; wrapMode: Text.Wrap }
}
