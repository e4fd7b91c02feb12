import QtQuick
import Pellar.Kit
import Pellar.Library
import Pellar.Themes

// A knowledge bundle: its front page, a document, and what was found in it.
Item {
    width: 2100
    height: 1000

    ThemeBackground { anchors.fill: parent }
    Row {
        Repeater {
            model: [bundle.front, bundle.document, bundle.found]
            SidebarSurface {
                id: shown
                required property var modelData
                width: 700
                height: 1000
                BundleView { anchors.fill: parent; reader: shown.modelData }
            }
        }
    }
}
