import QtQuick
import QtQuick.Layouts
import Pellar.Themes

// The line above a panel's list: what the list holds, and at its end what is put into it.
Item {
    property string symbol
    property string title
    default property alias end: row.data

    width: parent ? parent.width : implicitWidth
    height: 39

    RowLayout {
        id: row
        anchors { fill: parent; leftMargin: 18; rightMargin: 18; bottomMargin: 1 }
        spacing: 8
        Symbol { name: symbol; size: Theme.caption; color: Theme.secondary }
        Words { Layout.fillWidth: true; text: title; font.pixelSize: Theme.caption; color: Theme.secondary }
    }
    Rectangle { anchors.bottom: parent.bottom; width: parent.width; height: 1; color: Theme.primary(0.14) }
}
