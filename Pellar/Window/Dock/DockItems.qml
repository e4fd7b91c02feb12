pragma Singleton
import QtQuick
import Pellar.Browser
import Pellar.Hub
import Pellar.Research
import Pellar.Themes

// The windows that stand beside the main one, each for the workspace on screen.
QtObject {
    readonly property var all: [
        { name: "Comms", symbol: "bubble.left.and.bubble.right.fill", top: Theme.green, bottom: Theme.teal, isSetApart: true, open: () => CommsWindows.show() },
        { name: "Browser", symbol: "globe", top: Theme.cyan, bottom: Theme.blue, isSetApart: false, open: () => BrowserWindows.show() },
        { name: "Research", symbol: "doc.text.magnifyingglass", top: Theme.blue, bottom: Theme.indigo, isSetApart: false, open: () => ResearchWindows.show() }
    ]
}
