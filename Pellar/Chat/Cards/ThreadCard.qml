import QtQuick
import Pellar.Chat
import Pellar.Kit
import Pellar.Markdown
import Pellar.Themes

// A thread that an agent started: what it is about, who is in it, and what came of it.
ChatCard {
    id: card

    property var thread // a ChatThread
    property var open // is given the Summon of a thread; undefined where the window can't open one

    symbol: thread.people.length > 0 ? "person.2.fill" : "bubble.left.and.text.bubble.right"
    title: thread.title || "Thread"
    detail: thread.detail
    mark: thread.state === ThreadState.Working ? working : ended

    Item {
        readonly property bool canOpen: card.thread.place !== undefined && card.open !== undefined
        width: parent.width
        height: Math.max(outcome.height, opener.visible ? opener.height : 0)
        visible: outcome.text !== "" || canOpen
        ShortText {
            id: outcome
            x: 44
            width: parent.width - x - (opener.visible ? opener.width + 12 : 0)
            anchors.verticalCenter: parent.verticalCenter
            text: card.thread.outcome
            lines: 2
            font.pixelSize: 12
            color: Qt.alpha(Theme.ink, 0.8)
        }
        PanelTextButton {
            id: opener
            anchors { right: parent.right; verticalCenter: parent.verticalCenter }
            visible: parent.canOpen
            text: "Open Thread"
            help: "See everything said in the thread, and say something in it"
            onClicked: card.open(card.thread.place)
        }
    }

    Component { id: working; Spinner { Accessible.name: "At work" } }
    Component {
        id: ended
        Symbol {
            readonly property bool isDone: card.thread.state === ThreadState.Done
            name: isDone ? "checkmark.circle.fill" : "exclamationmark.circle"
            color: isDone ? Theme.accentInk : Theme.amber
            Accessible.role: Accessible.Graphic
            Accessible.name: isDone ? "Done" : "Didn't start"
        }
    }
}
