import QtQuick
import QtQuick.Layouts
import Pellar.Themes

// The line above a list of the activity panel. What is put into it stands at its end.
Item {
    id: heading

    property string symbol
    property string title
    default property alias ends: ends.data

    width: parent ? parent.width : implicitWidth
    height: 39

    RowLayout {
        anchors { fill: parent; leftMargin: 18; rightMargin: 12; bottomMargin: 1 }
        spacing: 6
        Symbol { name: heading.symbol; size: 11; color: Theme.secondary }
        Words { Layout.fillWidth: true; text: heading.title; font.pixelSize: Theme.caption; color: Theme.secondary }
        RowLayout { id: ends; spacing: 8 }
    }
    Rectangle { anchors.bottom: parent.bottom; width: parent.width; height: 1; color: Theme.primary(0.14) }
}
