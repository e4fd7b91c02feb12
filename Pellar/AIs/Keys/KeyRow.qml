import QtQuick
import QtQuick.Layouts
import Pellar.AIs
import Pellar.Kit
import Pellar.Themes

// One line for a provider's key: it is pasted and checked here, replaced, and removed.
Column {
    id: row

    required property string provider
    required property VendorKeys keys
    property string title: provider
    property bool isInTrouble

    spacing: 3

    ProviderKey {
        id: key
        keys: row.keys
        provider: row.provider
        onModelsAtStakeChanged: {
            if (modelsAtStake === 0)
                return warning.close()
            warning.words = modelsAtStake === 1
                ? "The 1 " + provider + " model you've added will be removed with it: it will no longer be added."
                : "The " + modelsAtStake + " " + provider + " models you've added will be removed with it: they will no longer be added."
            warning.open()
        }
    }
    Question {
        id: warning
        title: "Remove the " + row.provider + " Key?"
        action: "Remove Key"
        isDestructive: true
        onAgreed: key.remove()
        onClosed: key.leave()
    }

    RowLayout {
        width: parent.width
        spacing: 8
        Words { Layout.preferredWidth: 70; text: row.title; wrapMode: Text.Wrap }
        Loader {
            Layout.fillWidth: true
            sourceComponent: key.isKept && !key.isChanging ? kept : entering
            onLoaded: if (activeFocus) nextItemInFocusChain().forceActiveFocus(Qt.TabFocusReason) // what was there had the keyboard
        }
    }
    Trouble { text: key.trouble }

    // What was typed goes with this view as soon as the key is kept.
    Component {
        id: entering
        RowLayout {
            spacing: 8
            Field {
                id: entry
                Layout.fillWidth: true
                echoMode: TextInput.Password
                placeholderText: key.isKept ? "Paste the new key" : "Paste the key"
                enabled: !key.isChecking
                onAccepted: key.keep(text)
                Component.onCompleted: if (key.isChanging) forceActiveFocus()
            }
            PushButton {
                text: key.isChecking ? "Checking…" : "Keep"
                enabled: entry.text.trim() !== "" && !key.isChecking
                onClicked: key.keep(entry.text)
            }
            PushButton { text: "Cancel"; visible: key.isKept; enabled: !key.isChecking; onClicked: key.change(false) }
        }
    }
    Component {
        id: kept
        RowLayout {
            spacing: 8
            RowLayout {
                Layout.fillWidth: true
                spacing: 5
                Accessible.role: Accessible.StaticText
                Accessible.name: "The " + row.provider + " key is kept"
                Help { text: "The " + row.provider + " key that's kept: its beginning and its end" }
                Symbol {
                    name: row.isInTrouble ? "exclamationmark.circle" : "checkmark.circle.fill"
                    size: Theme.callout
                    color: row.isInTrouble ? Theme.red : Theme.secondary
                }
                KeyGlimpseLine {
                    Layout.fillWidth: true
                    glimpse: key.glimpse
                    lengths: [30, 24, 18, 13, 9, 6, 3]
                    font.pixelSize: Theme.callout
                    color: Theme.secondary
                    Accessible.ignored: true
                }
            }
            PushButton { text: "Replace"; Accessible.name: "Replace the " + row.provider + " key"; onClicked: key.change(true) }
            PushButton { text: "Remove"; Accessible.name: "Remove the " + row.provider + " key"; onClicked: key.askToRemove() }
        }
    }
}
