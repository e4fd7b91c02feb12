import QtQuick
import Pellar.Kit
import Pellar.Library
import Pellar.Shared

// A knowledge bundle in a window of its own.
WindowFrame {
    id: view

    required property BundleReader reader

    SidebarSurface {
        anchors.fill: parent
        BundleView { anchors.fill: parent; reader: view.reader }
    }
}
