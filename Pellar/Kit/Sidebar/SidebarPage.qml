import QtQuick

// A page about one thing, beside the middle of a window. It keeps which of its parts are folded, and follows the time:
//   SidebarPage { id: page; SidebarHeading { … } SidebarSection { title: "Details"; closed: page.closed; onFolded: titles => page.closed = titles; … } }
SidebarSurface {
    id: page

    property var closed: [] // the titles of the folded parts
    property date now: new Date()
    default property alias parts: list.parts
    property alias over: over.data // what lies over the whole page

    Timer { interval: 30000; repeat: true; triggeredOnStart: true; running: page.visible; onTriggered: page.now = new Date() }
    SidebarList { id: list; anchors.fill: parent }
    Item { id: over; anchors.fill: parent }
}
