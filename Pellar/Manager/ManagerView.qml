import QtQuick
import Pellar.Kit
import Pellar.Manager
import Pellar.Shared

// The staff of a workspace, its work, its projects and what they cost. The rail at the left chooses among them.
WindowFrame {
    id: view

    required property ManagerPlace place

    function read() {
        if (isSeen && !place.desk.isReading)
            place.desk.refresh()
    }

    activeChats: place.activeChats
    onIsSeenChanged: read()
    Component.onCompleted: read()
    Timer { interval: 10000; running: view.isSeen && !view.place.desk.isReading; onTriggered: view.read() }

    Question { id: elsewhere; title: "Pellar is in another workspace"; cancelTitle: "" }
    Connections {
        target: view.place
        function onWasElsewhere(words) {
            elsewhere.words = words
            elsewhere.open()
        }
    }
    Connections {
        target: view.place.request
        function onRefused() { // the main window has come to the front for it
            view.Window.window.raise()
            view.Window.window.requestActivate()
        }
    }

    ManagerNavigation { id: navigation; z: 1; height: parent.height; place: view.place } // the names of its buttons reach over the page
    SidebarSurface {
        anchors { left: navigation.right; leftMargin: 10; right: parent.right; top: parent.top; bottom: parent.bottom }
        ManagerSectionPage { anchors.fill: parent; place: view.place }
    }
}
