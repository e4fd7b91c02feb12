import Pellar.Chat

// What was said in a chat, one short line for each.
ChatTabList {
    id: view

    required property Conversation chat

    signal opened(int entry)

    symbol: "list.bullet"
    title: "Nothing said yet"
    detail: "A line for each thing said in the chat will be listed here."
    model: contents.said
    delegate: OutlineRow { now: view.now; onClicked: view.opened(row.id) }

    ChatContents { id: contents; chat: view.chat }
}
