import QtQuick
import QtQuick.Templates as T
import Pellar.Kit
import Pellar.Made
import Pellar.Themes

// Plays and pauses a film, and shows how far it has come.
Rectangle {
    id: controls

    required property Player player
    readonly property bool isFocused: play.visualFocus || place.visualFocus || sound.visualFocus

    function clock(seconds: real): string {
        const whole = Math.floor(seconds)
        return Math.floor(whole / 60) + ":" + String(whole % 60).padStart(2, "0")
    }

    implicitHeight: 34
    radius: 8
    color: Qt.rgba(0, 0, 0, 0.6)

    component Button: Press {
        id: button
        property string symbol
        implicitWidth: 30
        implicitHeight: 34
        contentItem: Item {
            Symbol { anchors.centerIn: parent; name: button.symbol; size: 12; color: "white"; opacity: button.isUnderPointer ? 1 : 0.8 }
        }
    }

    Button {
        id: play
        x: 4
        symbol: controls.player.isPlaying ? "pause.fill" : "play.fill"
        help: controls.player.isPlaying ? "Pause" : "Play"
        onClicked: controls.player.toggle()
    }
    Words {
        id: time
        x: 38
        anchors.verticalCenter: parent.verticalCenter
        visible: controls.player.length > 0 // which is known once it was played
        text: controls.clock(controls.player.position) + " / " + controls.clock(controls.player.length)
        font.pixelSize: 11
        color: "white"
    }
    T.Slider {
        id: place
        anchors { left: time.right; leftMargin: 10; right: sound.left; rightMargin: 4; verticalCenter: parent.verticalCenter }
        implicitHeight: 24
        visible: time.visible
        to: Math.max(0.1, controls.player.length)
        stepSize: Math.min(5, to / 10) // of the arrow keys
        value: controls.player.position
        Accessible.name: "Position"
        onMoved: controls.player.seek(value)
        background: Rectangle {
            anchors.verticalCenter: parent.verticalCenter
            width: parent.width
            height: 4
            radius: 2
            color: Qt.rgba(1, 1, 1, 0.3)
            Rectangle { width: place.visualPosition * parent.width; height: 4; radius: 2; color: "white" }
        }
        handle: Rectangle {
            x: place.visualPosition * (place.width - width)
            anchors.verticalCenter: parent.verticalCenter
            width: 10
            height: 10
            radius: 5
            color: "white"
            Loader { anchors.fill: parent; active: place.visualFocus; sourceComponent: FocusRing { radius: 5 } }
        }
    }
    Button {
        id: sound
        anchors { right: parent.right; rightMargin: 4 }
        symbol: controls.player.isMuted ? "speaker.slash.fill" : "speaker.wave.2.fill"
        help: controls.player.isMuted ? "Sound on" : "Sound off"
        onClicked: controls.player.mute(!controls.player.isMuted)
    }
}
