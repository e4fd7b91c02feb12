import QtQuick
import Pellar.Kit
import Pellar.Themes

// A workspace in the list of all. It can be entered, changed, and deleted after a question that stands in the row itself.
Rectangle {
    id: row

    required property var workspace
    property bool isCurrent
    property bool isAsking
    property bool isLeaving // it is being deleted

    signal opened()
    signal edited()
    signal asked(bool isAsking)
    signal deleted()

    function keep() {
        const reason = keeping.visualFocus ? Qt.TabFocusReason : Qt.OtherFocusReason
        asked(false)
        trash.forceActiveFocus(reason)
    }

    width: parent ? parent.width : implicitWidth
    implicitHeight: isAsking ? Math.max(36, question.implicitHeight + 8) : 36
    radius: 8
    color: Qt.alpha(Theme.accent, pointer.hovered || isAsking ? 0.12 : 0)
    opacity: isLeaving ? 0.5 : 1
    enabled: !isLeaving
    Behavior on color { Fade { response: Motion.small } }
    HoverHandler { id: pointer }

    Row {
        id: plain
        x: 8
        width: parent.width - 16
        height: parent.height
        spacing: 8
        opacity: row.isAsking ? 0 : 1
        visible: !row.isAsking || opacity > 0
        enabled: !row.isAsking
        Behavior on opacity { Fade { response: Motion.small } }

        Press {
            id: name
            width: parent.width - pencil.width - trash.width - 16
            height: parent.height
            text: row.workspace.name
            help: row.isCurrent ? "The workspace you're in" : "Go into this workspace"
            isChosen: row.isCurrent
            onClicked: row.opened()
            contentItem: Item {
                Symbol {
                    width: 20
                    anchors.verticalCenter: parent.verticalCenter
                    name: row.workspace.symbol || "house.fill"
                    weight: Font.Medium
                    color: Theme.primary(row.isCurrent ? 0.95 : 0.6)
                }
                Words {
                    id: words
                    x: 30
                    width: Math.min(implicitWidth, parent.width - x - (tick.visible ? 24 : 4))
                    anchors.verticalCenter: parent.verticalCenter
                    text: row.workspace.name
                    font.weight: row.isCurrent ? Font.DemiBold : Font.Normal
                }
                Symbol {
                    id: tick
                    anchors { left: words.right; leftMargin: 10; verticalCenter: parent.verticalCenter }
                    visible: row.isCurrent
                    name: "checkmark"
                    size: 10
                    weight: Font.Bold
                    color: Theme.green
                }
            }
        }
        PanelIconButton {
            id: pencil
            anchors.verticalCenter: parent.verticalCenter
            symbol: "pencil"
            help: "Change its name or symbol"
            onClicked: row.edited()
        }
        PanelIconButton {
            id: trash
            anchors.verticalCenter: parent.verticalCenter
            symbol: "trash"
            enabled: !row.workspace.isDefault
            help: enabled ? "Delete this workspace" : "The default workspace can't be deleted"
            onClicked: {
                const reason = visualFocus ? Qt.TabFocusReason : Qt.OtherFocusReason
                row.asked(true)
                keeping.forceActiveFocus(reason)
            }
        }
    }
    Row {
        id: question
        x: 8
        width: parent.width - 16
        anchors.verticalCenter: parent.verticalCenter
        spacing: 4
        opacity: row.isAsking ? 1 : 0
        visible: row.isAsking || opacity > 0
        enabled: row.isAsking
        Behavior on opacity { Fade { response: Motion.small } }

        Column {
            width: parent.width - agree.width - keeping.width - 8
            anchors.verticalCenter: parent.verticalCenter
            spacing: 2
            Words { width: parent.width; text: "Delete " + row.workspace.name + "?"; font.weight: Font.Medium }
            Words {
                width: parent.width
                text: "Its agents, projects and chats go to the Trash."
                font.pixelSize: Theme.caption
                color: Theme.secondary
                wrapMode: Text.Wrap
            }
        }
        PanelTextButton { id: agree; anchors.verticalCenter: parent.verticalCenter; text: "Delete"; isDestructive: true; onClicked: row.deleted() }
        PanelTextButton {
            id: keeping
            anchors.verticalCenter: parent.verticalCenter
            text: "Keep"
            onClicked: row.keep()
            KeyAnswer { key: Qt.Key_Escape; onPressed: row.keep() } // before the panel that the row is in
        }
    }
}
