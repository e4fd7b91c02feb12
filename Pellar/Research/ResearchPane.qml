import QtQuick
import QtQuick.Layouts
import Pellar.Chat
import Pellar.Home
import Pellar.Kit
import Pellar.Research
import Pellar.Themes

// The chosen run: the form or the chat in which it is done, and the list of its steps.
Item {
    id: pane

    required property ResearchDesk desk
    readonly property Conversation chat: desk.chat
    readonly property bool isForm: desk.chosen === ""

    signal bundleWanted(string key)

    Loader {
        id: aside
        property real way: pane.desk.isProgressShown ? 1 : 0
        Behavior on way { Spring { response: Motion.collapse } }
        x: parent.width - way * width
        width: 250
        height: parent.height
        active: way > 0
        opacity: way
        sourceComponent: ResearchChecklist { desk: pane.desk }
    }
    SidebarSurface {
        anchors { fill: parent; rightMargin: aside.way * 260 }

        RowLayout {
            id: bar
            anchors { left: parent.left; leftMargin: 16; right: parent.right; rightMargin: 10 }
            height: 43
            spacing: 10
            Symbol { name: "doc.text.magnifyingglass"; size: 14; weight: Font.DemiBold }
            Words { Layout.maximumWidth: bar.width / 2; Layout.leftMargin: -4; text: pane.desk.title; font { pixelSize: 14; weight: Font.DemiBold } }
            Words { Layout.fillWidth: true; text: pane.desk.research?.standing ?? ""; font.pixelSize: 12; color: Theme.secondary }
            PanelTextButton {
                readonly property string bundle: pane.desk.research?.bundle ?? ""
                visible: bundle !== "" && pane.desk.research.isFinished
                text: "Open Bundle"
                help: "Shows the knowledge bundle this research made, under Knowledge"
                onClicked: pane.bundleWanted(bundle)
            }
            PanelIconButton {
                symbol: "sidebar.right"
                help: pane.desk.isProgressShown ? "Hide the progress" : "Show the progress"
                onClicked: pane.desk.toggleProgress()
            }
        }
        Rectangle { id: line; anchors.top: bar.bottom; width: parent.width; height: 1; color: Theme.primary(0.14) }
        Item {
            anchors { top: line.bottom; bottom: parent.bottom; left: parent.left; right: parent.right }

            Loader { anchors.fill: parent; active: pane.isForm; sourceComponent: form }
            Repeater { // each chat has a screen of its own
                model: pane.chat ? [pane.chat] : []
                delegate: ChatScreen {
                    required property Conversation modelData
                    anchors.fill: parent
                    chat: modelData
                    isEmbedded: true
                    focus: true
                }
            }
            Notice {
                anchors.fill: parent
                visible: !pane.isForm && !pane.chat && pane.desk.isChatGone
                symbol: "bubble.left.and.bubble.right"
                title: "Its Chat Isn't Kept"
                words: "The chat this research was done in is no longer among the workspace's kept chats. Its progress is at the right, and what it found is in its knowledge bundle."
            }
        }
    }
    Component {
        id: form
        ScrollArea {
            id: area
            Column {
                x: (area.width - width) / 2
                width: Math.min(560, area.width - 48)
                topPadding: 24
                bottomPadding: 24
                spacing: 16
                Words { width: parent.width; text: pane.desk.wanted.capability.detail; color: Theme.secondary; wrapMode: Text.Wrap; lineHeight: 1.15 }
                CapabilityForm {
                    width: parent.width
                    request: pane.desk.wanted
                    startTitle: "Start Research"
                    startHelp: "Begins the research in a chat with Pellar here (" + Wording.commandKey + "Return)"
                    onStarted: pane.desk.begin()
                }
            }
        }
    }
}
