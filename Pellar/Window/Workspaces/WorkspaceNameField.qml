import QtQuick
import Pellar.Kit
import Pellar.Themes

// A workspace's name beside the symbol that it gets.
Row {
    id: row

    property string symbol
    property alias text: field.text

    signal accepted()

    width: parent ? parent.width : implicitWidth
    spacing: 10
    Component.onCompleted: field.forceActiveFocus()

    Rectangle {
        id: picture
        width: 30
        height: 30
        radius: 8
        color: Qt.alpha(Theme.accent, 0.14)
        Symbol { anchors.centerIn: parent; name: row.symbol; size: 15; weight: Font.Medium; color: Theme.accentInk }
    }
    Field {
        id: field
        width: row.width - picture.width - row.spacing
        anchors.verticalCenter: parent.verticalCenter
        placeholderText: "Name"
        onAccepted: row.accepted()
    }
}
