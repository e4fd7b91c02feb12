pragma Singleton
import QtQuick
import Pellar.Browser
import Pellar.Hub
import Pellar.Manager
import Pellar.Research
import Pellar.Themes

// The windows that stand beside the main one, each for the workspace on screen.
QtObject {
    readonly property var all: [
        { name: "Comms", symbol: "bubble.left.and.bubble.right.fill", top: Theme.green, bottom: Theme.teal, isSetApart: true, open: () => CommsWindows.show() },
        { name: "Browser", symbol: "globe", top: Theme.cyan, bottom: Theme.blue, isSetApart: false, open: () => BrowserWindows.show() },
        { name: "Research", symbol: "doc.text.magnifyingglass", top: Theme.blue, bottom: Theme.indigo, isSetApart: false, open: () => ResearchWindows.show() },
        { name: "Manager", symbol: "person.3.fill", top: Theme.orange, bottom: Theme.yellow, isSetApart: false, open: () => ManagerWindows.show() }
    ]
}
