import QtQuick
import Pellar.Chat
import Pellar.Themes

// Starts and ends a dictation.
CircleButton {
    id: button

    required property int phase

    readonly property bool isListening: phase === Dictation.Listening

    help: isListening ? "Stop dictating"
        : phase === Dictation.Preparing ? "Getting ready to listen…"
        : phase === Dictation.Finishing ? "Finishing what you said…" : "Dictate"
    enabled: phase !== Dictation.Finishing

    contentItem: Item {
        Symbol {
            id: symbol
            anchors.centerIn: parent
            name: button.isListening ? "mic.fill" : "mic"
            size: 15
            weight: Font.Medium
            color: button.isListening ? Theme.red : Theme.primary(button.phase === Dictation.Idle ? 0.8 : 0.35)
            Behavior on color { Fade { response: Motion.small } }

            SequentialAnimation on opacity {
                running: button.isListening && !Motion.isReduced
                loops: Animation.Infinite
                onRunningChanged: if (!running) symbol.opacity = 1
                NumberAnimation { to: 0.4; duration: 600; easing.type: Easing.InOutSine }
                NumberAnimation { to: 1; duration: 600; easing.type: Easing.InOutSine }
            }
        }
    }
    background: Rectangle {
        radius: 16
        color: button.isListening ? Qt.alpha(Theme.red, 0.16) : Theme.primary(button.isUnderPointer && button.enabled ? 0.1 : 0)
        Behavior on color { Fade { response: Motion.small } }
    }
}
