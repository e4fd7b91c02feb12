import QtQuick
import Pellar.Kit
import Pellar.Settings
import Pellar.Themes
import Pellar.Updates

// Which build runs, whether there is a newer one, and how to get it.
Column {
    id: page

    property var updates: UpdateManager
    property date now: new Date()

    spacing: 10

    Component.onCompleted: if (!updates.lastCheck && !updates.isBusy) updates.restore()
    Timer { interval: 20000; repeat: true; triggeredOnStart: true; running: page.visible; onTriggered: page.now = new Date() }
    Connections {
        target: page.updates
        function onLastCheckChanged() { page.now = new Date() }
    }

    Column {
        width: parent.width
        spacing: 2
        SettingNote { text: "Pellar " + page.updates.currentVersion; font { pixelSize: 15; weight: Font.DemiBold } color: Theme.ink }
        SettingNote { text: "Build " + page.updates.currentBuild }
    }
    Column {
        width: parent.width
        spacing: 6
        Row {
            width: parent.width
            spacing: 7
            Spinner { id: spinner; anchors.verticalCenter: parent.verticalCenter; visible: page.updates.isBusy }
            SettingNote {
                anchors.verticalCenter: parent.verticalCenter
                width: parent.width - (spinner.visible ? spinner.width + parent.spacing : 0)
                text: page.updates.status
                font { pixelSize: Theme.callout; weight: Font.Medium }
                color: Theme.ink
            }
        }
        DownloadBar {
            width: parent.width
            visible: page.updates.activity === UpdateManager.Downloading
            progress: page.updates.downloadProgress
        }
        Trouble { // or what came of the last look
            readonly property bool isError: page.updates.errorMessage !== ""
            text: page.updates.errorMessage || (page.updates.isBusy ? "" : page.updates.lastResult)
            font.pixelSize: Theme.callout
            color: isError ? Theme.red : Theme.secondary
        }
    }
    Flow {
        width: parent.width
        spacing: 8
        PushButton {
            text: "Check for Updates"
            enabled: page.updates.isThisApp && !page.updates.isBusy
            onClicked: page.updates.check(false)
        }
        PushButton {
            text: "Restart to Update"
            isProminent: true
            visible: page.updates.hasStagedUpdate
            enabled: !page.updates.isBusy
            onClicked: page.updates.restartToUpdate()
        }
    }
    Column {
        width: parent.width
        spacing: 3
        SettingNote { visible: text !== ""; text: page.updates.lastCheck ? page.updates.lastLooked(page.now) : "" }
        SettingNote {
            text: !page.updates.isThisApp ? "This is a copy for trying things: it's replaced by hand, not updated."
                : page.updates.checksItself ? "Pellar looks for an update as it starts and once a day, downloads and checks it, and installs it only when you say so."
                : "This is a build in development: it looks for an update only when asked."
        }
    }
}
