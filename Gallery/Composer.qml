import QtQuick
import Pellar.Chat
import Pellar.Themes

// The box where messages are written, from empty to full.
Item {
    width: 620
    height: 760

    ThemeBackground { anchors.fill: parent }
    Column {
        anchors { fill: parent; margins: 20 }
        ChatBox { width: parent.width; placeholder: "Reply" }
        ChatBox { width: parent.width; placeholder: "Reply"; draft: ChatDraft { text: "Could you look at the budget?" } }
        ChatBox { width: parent.width; placeholder: "Reply"; isBusy: true; canStop: true }
        ChatBox {
            width: parent.width
            placeholder: "Reply"
            draft: ChatDraft { text: "Here are the drawings that I spoke of. The second one isn't finished: the roof is missing, and so is the garden." }
            Component.onCompleted: draft.attached.attach([":/Pellar/Themes/Symbols/symbols.tsv"])
        }
        ChatBox { width: parent.width; placeholder: "Reply"; lines: 3; draft: ChatDraft { text: "one\ntwo\nthree\nfour\nfive" } }
        ChatBox {
            width: parent.width
            placeholder: "Reply"
            room: 260
            expansion: true
            draft: ChatDraft { text: "## The roof\nIt should be **red**, and *by no means* <u>flat</u>:\n- tiles\n- a chimney\n\nAll the rest can wait." }
        }
    }
}
