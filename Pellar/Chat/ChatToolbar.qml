import QtQuick
import Pellar.Chat
import Pellar.Kit
import Pellar.Themes

// The band at the top of a chat: its tabs, or in an embedded chat the switch of the outline, and the find field.
Item {
    id: bar

    enum Tab { Chat, Files, List }

    property int tab: ChatToolbar.Chat
    property bool hasTabs: true
    property bool isListShown
    property bool isFinding
    property alias wanted: field.text
    property int found // how many hits there are
    property int at // the number of the current one, from 0
    readonly property real beforeField: width - 10 - 3 * (finder.width + 8) - box.width // the room that the find field leaves at the left

    signal step(bool forward)

    readonly property var tabs: [
        { symbol: "bubble.left.fill", title: "Chat" },
        { symbol: "folder.fill", title: "Files" },
        { symbol: "list.bullet", title: "List" }
    ]

    function takeKeyboard() { outline.forceActiveFocus(Qt.TabFocusReason) } // from the outline

    height: 42
    onTabChanged: if (tab !== ChatToolbar.Chat) isFinding = false
    onIsFindingChanged: {
        if (isFinding)
            field.forceActiveFocus()
        else
            field.clear()
    }

    Shortcut { sequences: [StandardKey.Find]; enabled: finding.visible; onActivated: bar.isFinding = !bar.isFinding }

    Loader {
        anchors.fill: parent
        active: bar.hasTabs
        sourceComponent: Item {
            id: strip

            property real selected: bar.tab
            Behavior on selected { Spring { response: Motion.selection } }

            Rectangle {
                anchors.fill: parent
                gradient: Gradient {
                    orientation: Gradient.Horizontal
                    GradientStop { position: 0; color: Theme.bar.top }
                    GradientStop { position: 1; color: Theme.bar.bottom }
                }
            }
            LeadingTabNotch { anchors.fill: parent; selected: strip.selected; tabWidth: 50; margin: 14; headroom: 8; radius: 10; flare: 10; isClosed: true; across: Theme.values.top }
            LeadingTabNotch { anchors.fill: parent; selected: strip.selected; tabWidth: 50; margin: 14; headroom: 8; radius: 10; flare: 10; line: Theme.primary(Theme.isLight ? 0.18 : 0.16) }
            Row {
                x: 14
                anchors.bottom: parent.bottom
                Accessible.role: Accessible.PageTabList
                Repeater {
                    model: bar.tabs
                    BarTab {
                        required property var modelData
                        required property int index
                        symbol: modelData.symbol
                        help: modelData.title
                        isChosen: index === bar.tab
                        onClicked: bar.tab = index
                    }
                }
            }
        }
    }
    BarButton {
        id: outline
        x: 10
        anchors.verticalCenter: parent.verticalCenter
        visible: !bar.hasTabs
        symbol: "list.bullet"
        isOn: bar.isListShown
        help: isOn ? "Put the outline away" : "The chat in outline"
        onClicked: bar.isListShown = !bar.isListShown
    }

    Item {
        id: finding
        anchors { right: parent.right; rightMargin: 10 }
        height: parent.height
        visible: bar.tab === ChatToolbar.Chat

        Row {
            anchors { right: parent.right; verticalCenter: parent.verticalCenter }
            spacing: 8

            Rectangle {
                id: box
                readonly property real taken: bar.hasTabs ? 14 + bar.tabs.length * 50 : outline.x + outline.width
                width: Math.min(240, bar.width - taken - 10 - 3 * outline.width - 4 * parent.spacing)
                height: 26
                radius: 7
                color: Theme.primary(0.09)
                opacity: bar.isFinding ? 1 : 0
                visible: opacity > 0
                transform: Translate { x: bar.isFinding ? 0 : 40; Behavior on x { Spring { response: Motion.small } } }
                Behavior on opacity { Fade { response: Motion.small } }

                Symbol { id: glass; x: 8; anchors.verticalCenter: parent.verticalCenter; name: "magnifyingglass"; size: 12; color: Theme.tertiary }
                Field {
                    id: field
                    anchors { left: glass.right; leftMargin: 6; right: count.left; rightMargin: count.text ? 6 : 0; verticalCenter: parent.verticalCenter }
                    isPlain: true
                    font.pixelSize: Theme.callout
                    placeholderText: "Find in this chat"
                    Keys.onReturnPressed: event => bar.step(!(event.modifiers & Qt.ShiftModifier))
                    Keys.onEnterPressed: event => bar.step(!(event.modifiers & Qt.ShiftModifier))
                }
                Words {
                    id: count
                    anchors { right: parent.right; rightMargin: 8; verticalCenter: parent.verticalCenter }
                    text: field.text === "" ? "" : bar.found === 0 ? "None" : (bar.at + 1) + " of " + bar.found
                    font.pixelSize: Theme.caption
                    color: Theme.secondary
                }
                KeyAnswer { key: Qt.Key_Escape; enabled: field.activeFocus; onPressed: bar.isFinding = false }
            }
            BarButton { visible: box.visible; opacity: box.opacity; enabled: bar.found > 1; symbol: "chevron.up"; help: "The one before"; onClicked: bar.step(false) }
            BarButton { visible: box.visible; opacity: box.opacity; enabled: bar.found > 1; symbol: "chevron.down"; help: "The next one"; onClicked: bar.step(true) }
            BarButton {
                id: finder
                symbol: "magnifyingglass"
                isOn: bar.isFinding
                help: isOn ? "Stop finding" : "Find in this chat (" + Wording.commandKey + "F)"
                onClicked: bar.isFinding = !bar.isFinding
            }
        }
    }
}
