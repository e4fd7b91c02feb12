import QtQuick
import Pellar.AIs
import Pellar.App
import Pellar.Themes

// All of the main window: the launch screen, then the choice of an AI where there is none yet, and then the workspace.
Item {
    id: view

    property string screen: "starting" // "choosingAI", "content"
    property string next
    property real place // in widths of the view, from where the screen belongs

    function go(screen: string) {
        next = screen
        slide(-1, 0)
        turning.start()
    }
    function slide(place: real, opacity: real) {
        moving.to = place
        fading.to = opacity
        sliding.restart()
    }

    Component.onCompleted: beginning.run()

    Launch { id: beginning; onEnded: pause.start() }
    Timer { id: pause; interval: 600; onTriggered: view.go(beginning.needsAI() ? "choosingAI" : "content") }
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
            view.screen = view.next
            view.place = 1
            view.slide(0, 1)
        }
    }
    Shortcut { sequences: [StandardKey.Quit]; onActivated: view.Window.window.close() } // the program itself goes on

    ThemeBackground { anchors.fill: parent }
    HomeWaves {
        anchors.fill: parent
        theme: Surroundings.theme
        opacity: view.screen === "content" ? 0 : 1
        visible: opacity > 0
        Behavior on opacity { Fade { response: Motion.isReduced ? 0 : Motion.content } }
    }
    Loader {
        id: page
        x: Motion.isReduced ? 0 : view.place * view.width
        width: view.width
        height: view.height
        sourceComponent: view.screen === "starting" ? starting : view.screen === "choosingAI" ? choosingAI : content
    }

    Component {
        id: starting
        Item { LaunchView { anchors { centerIn: parent; verticalCenterOffset: -5 } launch: beginning } }
    }
    Component {
        id: choosingAI
        AISetupView { shelf: ModelShelf { } onDone: view.go("content") }
    }
    Component {
        id: content
        ChiefChatView { }
    }
}
