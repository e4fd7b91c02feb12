import QtQuick
import Pellar.AIs
import Pellar.Kit
import Pellar.Themes

// Leads a new user to an AI: from its source over a provider's key to a model. It fills its window:
//   AISetupView { anchors.fill: parent; onDone: … }
Item {
    id: view

    property ModelShelf shelf: ModelShelf { }
    property string source // "local" or "remote"; none while that is asked
    property string pickedFrom // the provider whose models are chosen from
    property bool isPicking

    // A model was chosen, or the user doesn't want to choose one now. ChosenModel knows which.
    signal done()

    Loader {
        id: page
        anchors.centerIn: parent
        width: Math.min(view.width, 960) - 48
        sourceComponent: view.source === "" ? first : options
        onLoaded: appearing.restart()
        Spring { id: appearing; target: page; property: "opacity"; from: 0; to: 1; response: Motion.content }
    }
    KeyboardMemory { page: page; isOn: true }
    WindowSheet {
        isPresented: view.isPicking
        onDismissed: view.isPicking = false
        panel: Component {
            ModelPicker {
                provider: view.pickedFrom
                shelf: view.shelf
                onCancel: view.isPicking = false
                onDone: {
                    view.isPicking = false
                    leaving.start()
                }
            }
        }
    }
    Timer { id: leaving; interval: 350; onTriggered: view.done() } // the sheet has gone by then

    Component {
        id: first
        Column {
            spacing: 20
            Column {
                anchors.horizontalCenter: parent.horizontalCenter
                bottomPadding: Math.max(6, Math.min(88, view.height - 435)) // the tiles of a card rise into it
                spacing: 8
                GlowingWords {
                    anchors.horizontalCenter: parent.horizontalCenter
                    text: "Choose Your Primary AI"
                    font { family: Qt.application.font.family; pixelSize: 34; weight: Font.Medium }
                    color: Theme.ink
                    middle: Theme.accent
                    shadow: Qt.alpha(Theme.accent, 0.16)
                    shadowRadius: 12
                    shadowY: 3
                    Accessible.role: Accessible.Heading
                    Accessible.name: text
                }
                Words {
                    anchors.horizontalCenter: parent.horizontalCenter
                    text: "Activate a primary AI. You can change or add more later."
                    font.pixelSize: 15
                    color: Qt.alpha(Theme.ink, 0.65)
                }
                Trouble { horizontalAlignment: Text.AlignHCenter; text: view.shelf.trouble; font.pixelSize: 13; color: Theme.red }
            }
            AISourcePicker {
                anchors.horizontalCenter: parent.horizontalCenter
                room: Math.min(parent.width, 720)
                onChoose: source => view.source = source
            }
            Item { width: 1; height: 6 }
            SkipButton { anchors.horizontalCenter: parent.horizontalCenter; onClicked: view.done() }
        }
    }
    Component {
        id: options
        AISourceOptions {
            implicitHeight: Math.max(400, Math.min(view.height - 96, 760))
            isLocal: view.source === "local"
            keys: view.shelf.keys
            onBack: view.source = ""
            onPick: (provider, isNew) => {
                if (isNew)
                    view.shelf.forget(provider)
                view.pickedFrom = provider
                view.isPicking = true
            }
        }
    }

    component SkipButton: Press {
        id: skip
        text: "Skip Primary AI Selection"
        corner: 9
        contentItem: Item {
            implicitWidth: words.width + 36
            implicitHeight: 34
            Words {
                id: words
                anchors.centerIn: parent
                text: skip.text
                font.weight: Font.Medium
                color: Qt.alpha(Theme.ink, skip.isUnderPointer ? 0.9 : 0.7)
            }
        }
        background: Plate {
            radius: 9
            fill: Theme.ramp(Qt.rgba(0.56, 0.56, 0.58, 0.34), Qt.rgba(0.56, 0.56, 0.58, 0.16))
            line: Qt.rgba(0.56, 0.56, 0.58, 0.35)
            brightness: skip.isUnderPointer ? 0.07 : 0
            Behavior on brightness { Fade { response: Motion.small } }
        }
    }
}
