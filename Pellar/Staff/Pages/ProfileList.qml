import QtQuick
import Pellar.Kit
import Pellar.Themes

// The rows of one page of a profile. While there are none, it says what will be.
Item {
    id: list

    property alias model: rows.model
    property alias delegate: rows.delegate
    required property string nothing

    width: parent ? parent.width : 0
    implicitHeight: rows.count > 0 ? rows.implicitHeight : Math.max(words.height, 140)

    PageRows { id: rows; each: 34; spacing: 2 }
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
