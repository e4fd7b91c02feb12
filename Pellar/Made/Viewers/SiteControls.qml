import QtQuick
import Pellar.Kit
import Pellar.Themes

// Starts and stops a site, and opens it in the browser.
Row {
    id: controls

    required property var site // a Site

    signal started()
    signal stopped()
    signal browsed()

    spacing: 6

    Spinner { anchors.verticalCenter: parent.verticalCenter; visible: controls.site.isStarting; size: 12 }
    Words {
        anchors.verticalCenter: parent.verticalCenter
        visible: controls.site.isStarting
        text: controls.site.isProgram ? "Building…" : "Starting…"
        font.pixelSize: 11
        color: Theme.secondary
    }
    PanelTextButton {
        visible: !controls.site.isStarting
        text: controls.site.isRunning ? "Stop" : "Start"
        onClicked: controls.site.isRunning ? controls.stopped() : controls.started()
    }
    PanelTextButton { visible: !controls.site.isStarting; text: "Open in Browser"; onClicked: controls.browsed() }
}
