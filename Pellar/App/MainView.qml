import QtQuick
import Pellar.App
import Pellar.Home
import Pellar.Themes

// All of the main window: the launch screen, then the choice of an AI where there is none yet, and then the workspace.
Item {
    id: view

    property var read // all pages, once the first one shows
    property real place // in widths of the view, from where the screen belongs

    signal menuWanted()

    // Until then there is only the background, which the window shows at once.
    function begin() {
        waves.active = true // even unseen ones are drawn
        beginning.run()
        page.setSource(pages.page, { launch: beginning })
    }
    function goOn() {
        slide(-1, 0)
        turning.start()
    }
    function slide(place: real, opacity: real) {
        moving.to = place
        fading.to = opacity
        sliding.restart()
    }

    MainPages { id: pages }
    Launch { id: beginning; onEnded: pause.start() }
    Timer { id: pause; interval: 600; onTriggered: view.goOn() }
    ParallelAnimation {
        id: sliding
        readonly property int response: Motion.isReduced ? Motion.small : Motion.slide
        Spring { id: moving; target: view; property: "place"; response: sliding.response }
        Fade { id: fading; target: page; property: "opacity"; response: sliding.response }
    }
    Timer {
        id: turning
        interval: Motion.isReduced ? 200 : 850
        onTriggered: {
            sliding.stop()
            pages.goOn()
            view.place = 1
            page.setSource(pages.page)
        }
    }
    // Whichever window has the keyboard, this one closes. The program itself goes on.
    Shortcut { sequences: [StandardKey.Quit]; context: Qt.ApplicationShortcut; onActivated: view.Window.window.close() }
    Shortcut { sequence: "F10"; onActivated: view.menuWanted() }

    ThemeBackground { anchors.fill: parent }
    MouseArea { anchors.fill: parent; acceptedButtons: Qt.RightButton; onClicked: view.menuWanted() }
    Loader {
        id: waves
        anchors.fill: parent
        active: false
        sourceComponent: HomeWaves { theme: Surroundings.theme }
        opacity: view.read && (page.item?.isHome ?? true) ? 1 : 0
        visible: opacity > 0
        Behavior on opacity { Fade { response: Motion.isReduced ? 0 : Motion.content } }
    }
    Loader {
        id: page
        x: Motion.isReduced ? 0 : view.place * view.width
        width: view.width
        height: view.height
        focus: true
        opacity: 0
        asynchronous: true
        onLoaded: {
            view.slide(0, 1)
            view.read = view.read || pages.all.map(page => Qt.createComponent(page, Component.Asynchronous))
        }
    }
    Connections {
        target: page.item
        ignoreUnknownSignals: true
        function onDone() { view.goOn() }
    }
}
