import QtQuick
import Pellar.Chat
import Pellar.Themes
import Pellar.Window

// The Chief of Staff's main chat.
Item {
    ChiefChat { id: chief }
    Words {
        anchors.centerIn: parent
        text: chief.failure
        color: Theme.secondary
    }
    Loader {
        anchors.fill: parent
        focus: true
        active: chief.chat !== null
        sourceComponent: ChatScreen { chat: chief.chat; focus: true }
    }
}
