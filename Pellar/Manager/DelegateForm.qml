import QtQuick
import QtQuick.Layouts
import Pellar.Kit
import Pellar.Manager
import Pellar.Shared
import Pellar.Themes

// Hands a piece of work to whoever is chosen in the sidebar.
ScrollArea {
    id: form

    required property ManagerPlace place
    readonly property RequestDraft request: place.request
    readonly property var recipient: place.recipient

    Connections {
        target: form.request
        function onWordsChanged() {
            if (editor.text !== form.request.words)
                editor.text = form.request.words
        }
    }
    Column {
        x: 22
        width: Math.min(parent.width, 640) - 44
        topPadding: 22
        bottomPadding: 22
        spacing: 14

        Words { text: "New Request"; font { pixelSize: 20; weight: Font.DemiBold } }
        Words {
            width: parent.width
            text: "Say what's wanted. It begins a new chat with whoever it goes to, in the main window, where the work is followed and answered."
            font.pixelSize: Theme.callout
            color: Theme.secondary
            wrapMode: Text.Wrap
        }
        RowLayout {
            width: parent.width
            spacing: 8
            Words { text: "To"; font { pixelSize: 12; weight: Font.Medium } color: Theme.secondary }
            ProfileChip {
                Layout.fillWidth: true
                Layout.maximumWidth: Math.ceil(implicitWidth)
                visible: !!form.recipient
                symbol: form.recipient?.symbol ?? ""
                text: form.recipient?.title ?? ""
            }
            Words {
                Layout.fillWidth: true
                text: form.recipient ? "Choose someone else in the sidebar." : "There's no one to hand it to yet: the workspace has no Chief of Staff."
                font.pixelSize: Theme.caption
                color: Theme.tertiary
            }
        }
        TextBox {
            id: editor
            width: parent.width
            height: Math.max(140, Math.min(textHeight + 4, 260))
            name: "What's wanted"
            enabled: !form.request.isSending
            focus: true
            onEdited: form.request.words = text
            Component.onCompleted: text = form.request.words
        }
        Trouble { text: form.request.trouble; color: Theme.red }
        PanelTextButton {
            anchors.right: parent.right
            text: "Send Request"
            enabled: !!form.recipient && form.request.words.trim() !== "" && !form.request.isSending
            opacity: enabled ? 1 : 0.5
            onClicked: form.place.sendRequest()
        }
    }
}
