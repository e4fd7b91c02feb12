import QtQuick
import QtQuick.Templates as T
import Pellar.Themes

// A panel that drops in over a whole view and settles in its middle. A click beside it asks to close it.
//   WindowSheet { isPresented: page.isEditing; onDismissed: page.isEditing = false; panel: Component { … } }
Item {
    id: sheet

    property bool isPresented
    property Component panel
    property bool isKept // what was typed into the panel is there again when it comes back, until `drop`
    property bool isMade // a kept panel
    property real lift: isPresented ? 0 : 1 // how far above its place the panel is
    readonly property bool isThere: isPresented || scrim.opacity > 0 // also while the page that it lies on is away
    readonly property Item focused: Window.activeFocusItem
    property Item outside // had the keyboard last while there was no panel, which takes it as soon as it is made
    property Item before // has the keyboard again afterwards, as it had it
    property int reason

    signal dismissed()

    anchors.fill: parent
    z: 100
    visible: isThere
    onIsPresentedChanged: {
        if (isPresented) {
            before = outside
            isMade = isKept
            body.forceActiveFocus()
        } else if (before) {
            before.forceActiveFocus(reason)
        }
    }
    Behavior on lift { Spring { response: Motion.sheet } }
    onFocusedChanged: {
        note()
        Qt.callLater(note) // by then it knows how the keyboard came to it
    }

    function note() {
        let item = focused
        while (item && item !== T.Overlay.overlay)
            item = item.parent
        if (isPresented || isThere || item) // a menu is soon gone
            return
        outside = focused
        reason = focused?.focusReason ?? Qt.OtherFocusReason
    }

    // Forgets a kept panel, as soon as it is out of sight.
    function drop() { isMade = false }

    KeyboardFence { // the Tab key goes round within the panel
        isOn: sheet.isPresented
        covered: sheet.parent
        panel: sheet
        onStrayed: body.nextItemInFocusChain().forceActiveFocus(Qt.TabFocusReason)
    }
    Rectangle {
        id: scrim
        anchors.fill: parent
        color: Qt.rgba(0, 0, 0, 0.5)
        opacity: sheet.isPresented ? 1 : 0
        Behavior on opacity { Fade { response: Motion.sheet } }
        Accessible.role: Accessible.Button
        Accessible.name: "Close"
        Accessible.onPressAction: sheet.dismissed()

        Barrier { onClicked: mouse => { if (mouse.button === Qt.LeftButton && sheet.isPresented) sheet.dismissed() } }
    }
    Loader {
        id: body
        x: Math.round((parent.width - width) / 2)
        y: Math.round((parent.height - height) / 2 - (Motion.isReduced ? 0 : sheet.lift * parent.height))
        active: sheet.isThere || sheet.isMade
        enabled: sheet.isPresented
        opacity: scrim.opacity
        sourceComponent: sheet.panel

        Plate {
            anchors.fill: parent
            z: -1
            radius: 14
            shadow: Qt.rgba(0, 0, 0, 0.4)
            shadowRadius: 40
            shadowY: 16
        }
        Barrier { z: -1 }
    }

    // Nothing that isn't meant for the panel gets through to what lies behind.
    component Barrier: MouseArea {
        anchors.fill: parent
        acceptedButtons: Qt.AllButtons
        hoverEnabled: true
        onWheel: wheel => wheel.accepted = true
        DropArea { anchors.fill: parent; onEntered: drag => drag.accept(Qt.IgnoreAction) }
    }
}
