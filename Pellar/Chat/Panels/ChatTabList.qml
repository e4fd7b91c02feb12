import QtQuick
import QtQuick.Templates as T
import Pellar.Kit
import Pellar.Themes

// What a chat holds, as a list that fills its place. While there is nothing to list, it says what will be.
Item {
    id: view

    property alias model: list.model
    property alias delegate: list.delegate
    property string symbol
    property string title
    property string detail
    property Item background // what the top fades into; without one it doesn't
    property date now: new Date() // for what says how long ago something was

    Timer { interval: 30000; repeat: true; triggeredOnStart: true; running: view.visible; onTriggered: view.now = new Date() }
    ListView {
        id: list
        anchors.fill: parent
        spacing: 2
        clip: true
        boundsBehavior: Flickable.StopAtBounds
        T.ScrollBar.vertical: ScrollBar { }
        header: Item { height: view.background ? 36 : 12 }
        footer: Item { height: 12 }
        FingerDrag { }
        RowKeys { view: list; above: view.background ? 36 : 8 }
    }
    Loader {
        anchors { left: parent.left; right: parent.right; margins: 20; verticalCenter: parent.verticalCenter }
        active: list.count === 0
        sourceComponent: SidebarNothing { symbol: view.symbol; title: view.title; detail: view.detail }
    }
    Loader {
        width: parent.width
        active: view.background !== null
        sourceComponent: TopFade { background: view.background }
    }
}
