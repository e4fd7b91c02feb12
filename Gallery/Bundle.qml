import QtQuick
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
            BundleWindowView { required property var modelData; width: 700; height: 1000; reader: modelData }
        }
    }
}
