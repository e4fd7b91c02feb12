import QtQuick
import Pellar.Kit
import Pellar.Library
import Pellar.Themes

// A knowledge bundle in a window of its own.
Item {
    id: view

    required property BundleReader reader

    ThemeBackground { anchors.fill: parent }
    SidebarSurface {
        anchors { fill: parent; margins: 10 }
        BundleView { anchors.fill: parent; reader: view.reader }
    }
}
