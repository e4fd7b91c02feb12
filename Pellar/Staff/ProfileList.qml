import QtQuick
import Pellar.Themes

// The rows of one page of a profile. While there are none, it says what will be.
Item {
    id: list

    property alias model: rows.model
    property alias delegate: rows.delegate
    property int most: 1000 // how many are shown
    required property string nothing

    width: parent ? parent.width : 0
    implicitHeight: rows.count > 0 ? rows.height : Math.max(words.height, 140)

    ListView {
        id: rows
        width: parent.width
        height: Math.max(Math.min(count, list.most) * 36 - 2, 0)
        spacing: 2
        interactive: false
        clip: count > list.most
        cacheBuffer: 0
    }
    Words {
        id: words
        anchors { left: parent.left; right: parent.right; verticalCenter: parent.verticalCenter }
        visible: rows.count === 0
        text: list.nothing
        font.pixelSize: Theme.callout
        color: Theme.tertiary
        horizontalAlignment: Text.AlignHCenter
        wrapMode: Text.Wrap
    }
}
