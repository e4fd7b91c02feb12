import QtQuick
import Pellar.Browser
import Pellar.Kit
import Pellar.Themes

// The tabs of a browser in a row. Where not even their icons fit, two arrows lead through them.
Item {
    id: strip

    required property Browser browser
    property int lead // the first tab in sight, while they don't fit
    readonly property real room: width - 34
    readonly property var titles: BrowserTabLayout.title(tabs.count, room) // how wide they may be; undefined: the tabs don't fit
    readonly property bool fits: titles !== undefined
    readonly property int fit: Math.max(1, Math.trunc((room - 54) / 52)) // how many are in sight then
    readonly property int last: Math.max(0, tabs.count - fit)

    signal chose(BrowserTab tab)
    signal closed(BrowserTab tab)
    signal added()

    // Brings a tab into sight.
    function see(at: int) {
        lead = at < lead ? at : at < lead + fit ? Math.min(lead, last) : Math.min(at - fit + 1, last)
    }
    function follow() {
        for (let at = 0; at < tabs.count; ++at)
            if (tabs.itemAt(at)?.tab === browser.tab)
                see(at)
    }

    implicitHeight: 34
    onFitsChanged: follow()
    Connections { target: strip.browser; function onTabChanged() { strip.follow() } }

    Row {
        y: 6

        Item {
            width: strip.fits ? row.width : 52 * strip.fit - 2
            height: 28
            clip: !strip.fits
            RowLine {
                id: row
                x: strip.fits ? 0 : -52 * Math.min(tabs.count - 1, strip.lead)
                spacing: 2
                Repeater {
                    id: tabs
                    model: strip.browser.tabs
                    onCountChanged: Qt.callLater(strip.follow)
                    delegate: BrowserTabButton {
                        required property var row
                        required property int index
                        tab: row.tab
                        isChosen: tab === strip.browser.tab
                        most: strip.titles ?? 0
                        onClicked: strip.chose(tab)
                        onClosed: strip.closed(tab)
                        onActiveFocusChanged: if (activeFocus) strip.see(index)
                    }
                }
            }
        }
        Item { width: 2; height: 1; visible: !strip.fits }
        PanelIconButton {
            visible: !strip.fits
            symbol: "chevron.left"
            help: "Earlier tabs"
            enabled: strip.lead > 0
            onClicked: strip.lead = Math.max(0, strip.lead - strip.fit)
        }
        PanelIconButton {
            visible: !strip.fits
            symbol: "chevron.right"
            help: "Later tabs"
            enabled: strip.lead < strip.last
            onClicked: strip.lead = Math.min(strip.lead + strip.fit, strip.last)
        }
        Item { width: 4; height: 1 }
        PanelIconButton { symbol: "plus"; help: "New tab (" + Wording.commandKey + "T)"; onClicked: strip.added() }
    }
}
