import QtQuick
import QtQuick.Layouts
import Pellar.Themes

// A name and its value on one line.
RowLayout {
    id: fact

    property string name
    property string value

    width: parent ? parent.width : implicitWidth
    height: 24
    spacing: 8
    Accessible.role: Accessible.StaticText
    Accessible.name: name + ", " + value

    Words { Layout.leftMargin: 10; text: fact.name; font.pixelSize: 12; color: Theme.secondary }
    Words {
        Layout.rightMargin: 10
        Layout.fillWidth: true
        horizontalAlignment: Text.AlignRight
        text: fact.value
        font.pixelSize: 12
        elide: Text.ElideMiddle
    }
}
