import QtQuick
import Pellar.Kit
import Pellar.Themes
import Pellar.Window

// What a panel is shown on: a card whose point is below the control that opened it. A panel is made when it is first shown, and stays
// as long as the card does.
Item {
    id: card

    required property WorkspaceState window
    required property int shown // the panel, also while the card goes
    required property var contents // what each panel shows, by panel. It reads `page` and `isShown` of the place that it is put into.
    property real pointerOffset
    readonly property bool hasTabs: header.hasTabs
    property alias first: first
    property alias last: last

    // The keyboard goes round between these two: what lies below the card can't be seen.
    Item {
        id: first
        activeFocusOnTab: true
        onActiveFocusChanged: if (activeFocus) last.nextItemInFocusChain(false).forceActiveFocus(Qt.BacktabFocusReason)
    }
    PointedPanelShape {
        id: ground
        anchors.fill: parent
        radius: 14
        fill: Theme.glass
        line: Theme.rimLine
        shadow: Qt.rgba(0, 0, 0, Theme.isLight ? 0.16 : 0.45)
        shadowRadius: 40
        shadowY: 16
        pointerOffset: card.pointerOffset
        Behavior on pointerOffset { Spring { response: Motion.panel } }
    }
    Item { // the point belongs to the header
        width: parent.width
        height: header.y
        clip: true
        PointedPanelShape {
            width: parent.width
            height: 48
            radius: ground.radius
            fill: Theme.heading.top
            line: Theme.rimLine
            pointerOffset: ground.pointerOffset
        }
    }
    MouseArea { anchors.fill: parent; acceptedButtons: Qt.AllButtons; hoverEnabled: true } // a click in the card stays there

    ToolbarCardHeader {
        id: header
        anchors { top: parent.top; topMargin: 11; left: parent.left; right: parent.right }
        window: card.window
        shown: card.shown
    }
    Rectangle {
        id: line
        anchors.top: header.bottom
        width: parent.width
        height: 1
        color: Theme.primary(card.hasTabs ? 0 : 0.14)
    }
    Item {
        anchors { top: line.bottom; bottom: parent.bottom; left: parent.left; right: parent.right }
        Repeater {
            model: card.window.pages.all.length
            delegate: Resident {
                id: place
                required property int index
                property bool wasShown
                isShown: card.shown === index
                onIsShownChanged: wasShown = true
                Component.onCompleted: wasShown = isShown
                Loader {
                    anchors.fill: parent
                    active: place.wasShown
                    sourceComponent: card.contents[place.index]
                    readonly property bool isShown: place.isShown && card.window.panel !== ToolbarPanel.None
                    readonly property string page: card.window.pages.all[place.index].page
                }
            }
        }
    }
    Item {
        id: last
        activeFocusOnTab: true
        onActiveFocusChanged: if (activeFocus) first.nextItemInFocusChain().forceActiveFocus(Qt.TabFocusReason)
    }
}
