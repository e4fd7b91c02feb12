import QtQuick
import QtQuick.Layouts
import Pellar.Kit
import Pellar.Manager
import Pellar.Shared
import Pellar.Themes

// The page of the chosen tab, below a line that says where the user is and what can be done with what is chosen.
Item {
    id: page

    required property ManagerPlace place
    readonly property string tab: place.tab.id
    readonly property Item focused: Window.activeFocusItem
    property bool hadKeyboard

    // When the row with the keyboard makes way for another page, the keyboard goes on from the button that opens it.
    onFocusedChanged: {
        let item = focused
        while (item && item !== page)
            item = item.parent
        if (focused?.activeFocusOnTab)
            hadKeyboard = item === page && focused instanceof Press
        else if (hadKeyboard && open.visible)
            Qt.callLater(() => { if (!page.focused?.activeFocusOnTab) open.forceActiveFocus(Qt.TabFocusReason) })
    }

    Outcome { id: moving }
    Connections {
        target: page.place
        function onTabChanged() { moving.forget() }
        function onMarkedChanged() { moving.forget() }
    }
    Column {
        id: head
        width: parent.width
        RowLayout {
            x: 14
            width: parent.width - 28
            height: 43
            spacing: 7
            Symbol { name: page.place.sections[page.place.section].symbol; size: 12; weight: Font.Medium; color: Theme.secondary }
            Repeater {
                model: page.place.trail
                delegate: RowLayout {
                    id: crumb
                    required property string modelData
                    required property int index
                    readonly property bool isLast: index === page.place.trail.length - 1
                    Layout.fillWidth: isLast // it is cut before the others are
                    Layout.maximumWidth: Math.ceil(implicitWidth)
                    spacing: 7
                    Symbol { visible: crumb.index > 0; name: "chevron.right"; size: 8; weight: Font.Bold; color: Theme.tertiary }
                    Words {
                        Layout.fillWidth: true
                        text: crumb.modelData
                        font.weight: crumb.isLast ? Font.DemiBold : Font.Normal
                        color: crumb.isLast ? Theme.ink : Theme.secondary
                    }
                }
            }
            Item { Layout.fillWidth: true; Layout.minimumWidth: 8 }
            Repeater {
                model: page.place.moves
                delegate: PanelTextButton {
                    required property string modelData
                    text: "Move to " + modelData
                    onClicked: page.place.move(modelData, moving)
                }
            }
            PanelTextButton { id: open; visible: page.place.canOpen; text: "Open in Main Window"; onClicked: page.place.openMarked() }
        }
        Trouble { x: 14; width: parent.width - 28; bottomPadding: 10; text: moving.trouble; color: Theme.red }
        Rectangle { width: parent.width; height: 1; color: Theme.primary(0.14) }
    }
    Loader {
        anchors { top: head.bottom; bottom: parent.bottom; left: parent.left; right: parent.right }
        sourceComponent: !page.place.isRead ? null : page.tab.startsWith("organization.") ? chart : page.tab === "delegate.New Request" ? form : lists
    }
    Component { id: chart; OrganizationPage { place: page.place } }
    Component { id: form; DelegateForm { place: page.place } }
    Component { id: lists; ManagerListPage { place: page.place } }
}
