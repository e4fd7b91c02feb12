import Pellar.Chat

// The files that were given to a chat.
ChatTabList {
    id: view

    required property Conversation chat

    signal opened(int entry)

    symbol: "folder"
    title: "No files yet"
    detail: "Files you give this chat are listed here. Add one with the plus beside the chat's box, or drop it on the box."
    model: contents.files
    delegate: FileRow { now: view.now; onClicked: view.opened(row.entry) }

    ChatContents { id: contents; chat: view.chat }
}
