import QtQuick
import Pellar.Chat
import Pellar.Kit
import Pellar.Themes

// A saved chat: a click opens it. It can be given another title, and be deleted after a question in its place.
FocusScope {
    id: row

    enum Doing { Nothing, Asking, Renaming }

    required property var chat // a ListedChat
    required property date now
    property int doing: ListedChatRow.Nothing
    readonly property bool isLit: pointer.hovered || activeFocus || doing !== ListedChatRow.Nothing

    signal opened()
    signal renamed(string title)
    signal removed()

    implicitHeight: 40

    function rename() {
        doing = ListedChatRow.Renaming
    }
    // The keyboard goes on from here.
    function rest() {
        doing = ListedChatRow.Nothing
        face.forceActiveFocus(Qt.TabFocusReason)
    }

    HoverHandler { id: pointer }

    Press {
        id: face
        anchors.fill: parent
        corner: 8
        enabled: row.doing === ListedChatRow.Nothing
        text: row.chat.info.title || "Untitled"
        Accessible.description: about.text
        onClicked: row.opened()
        onDoubleClicked: {} // the second click may have been meant for a row that has just gone from here
        background: Rectangle {
            radius: 8
            color: Qt.alpha(Theme.accent, row.isLit ? 0.14 : 0)
            Behavior on color { Fade { response: Motion.small } }
        }
        contentItem: Item {
            Column {
                x: 10
                width: buttons.x - 4 - x
                anchors.verticalCenter: parent.verticalCenter
                spacing: 2
                visible: row.doing === ListedChatRow.Nothing
                Words { width: parent.width; text: row.chat.info.title || "Untitled"; font.pixelSize: Theme.callout }
                Words {
                    id: about
                    width: parent.width
                    text: row.chat.with + " · " + ChatText.ago(row.chat.info.updated, row.now)
                    font.pixelSize: Theme.caption
                    color: Theme.secondary
                }
            }
        }
    }
    Row {
        id: buttons
        anchors { right: parent.right; rightMargin: 6; verticalCenter: parent.verticalCenter }
        visible: row.isLit && row.doing === ListedChatRow.Nothing
        width: visible ? implicitWidth : 0
        PanelIconButton { symbol: "pencil"; help: "Rename this chat"; onClicked: row.rename() }
        PanelIconButton { symbol: "trash"; help: "Delete this chat"; onClicked: row.doing = ListedChatRow.Asking }
    }
    Loader {
        anchors { fill: parent; leftMargin: 10; rightMargin: 10 }
        focus: true
        sourceComponent: row.doing === ListedChatRow.Asking ? question : row.doing === ListedChatRow.Renaming ? title : null
    }

    MouseArea { anchors.fill: parent; acceptedButtons: Qt.RightButton; onClicked: offers.createObject(row).popup() }

    Component {
        id: question
        Item {
            // Whoever came here by the keyboard goes on by it, also when the row has gone.
            Component.onCompleted: if (row.activeFocus) keep.forceActiveFocus(Qt.TabFocusReason)
            KeyAnswer { key: Qt.Key_Escape; enabled: row.activeFocus; onPressed: keep.clicked() }
            Words {
                anchors { left: parent.left; right: answers.left; rightMargin: 8; verticalCenter: parent.verticalCenter }
                text: "Delete this chat?"
                font.pixelSize: Theme.callout
            }
            Row {
                id: answers
                anchors { right: parent.right; verticalCenter: parent.verticalCenter }
                spacing: 8
                PushButton {
                    text: "Delete"
                    isDestructive: true
                    onClicked: {
                        if (row.activeFocus)
                            keep.nextItemInFocusChain().forceActiveFocus(Qt.TabFocusReason)
                        row.removed()
                    }
                    onDoubleClicked: {} // once is enough
                }
                PushButton { id: keep; text: "Keep"; onClicked: row.rest() }
            }
        }
    }
    Component {
        id: title
        Item {
            Field {
                id: field
                anchors.verticalCenter: parent.verticalCenter
                width: parent.width
                font.pixelSize: Theme.callout
                placeholderText: "Title"
                given: row.chat.info.title
                Component.onCompleted: {
                    forceActiveFocus()
                    selectAll()
                }
                onAccepted: {
                    row.renamed(text)
                    row.rest()
                }
                onActiveFocusChanged: if (!activeFocus && focusReason !== Qt.PopupFocusReason) row.doing = ListedChatRow.Nothing
                KeyAnswer { key: Qt.Key_Escape; enabled: field.activeFocus; onPressed: row.rest() }
            }
        }
    }
    Component {
        id: offers
        PopMenu {
            onClosed: destroy()
            PopMenuItem { text: "Open"; onTriggered: row.opened() }
            PopMenuItem { text: "Rename"; onTriggered: row.rename() }
            PopMenuLine { }
            PopMenuItem { text: "Delete…"; isDestructive: true; onTriggered: row.doing = ListedChatRow.Asking }
        }
    }
}
