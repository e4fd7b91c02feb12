import QtQuick
import QtQuick.Templates as T
import Pellar.Themes

// Something that is on or off. The owner keeps it: Toggle { text: "…"; checked: settings.isOn; onToggled: settings.isOn = checked }
T.Switch {
    id: toggle

    implicitWidth: implicitContentWidth
    implicitHeight: Math.max(implicitContentHeight, 20)
    opacity: enabled ? 1 : 0.5
    focusPolicy: Qt.TabFocus
    Accessible.name: text
    Keys.onReturnPressed: { toggle(); toggled() }

    indicator: Rectangle {
        y: Math.round((toggle.height - height) / 2)
        width: 34
        height: 20
        radius: 10
        color: toggle.checked ? Theme.accent : Theme.primary(0.16)
        Behavior on color { Fade { response: Motion.selection } }

        Rectangle {
            x: toggle.checked ? 16 : 2
            y: 2
            width: 16
            height: 16
            radius: 8
            color: "white"
            border.color: Qt.rgba(0, 0, 0, 0.08)
            Behavior on x { Spring { response: Motion.selection } }
        }
        Loader { anchors.fill: parent; active: toggle.visualFocus; sourceComponent: FocusRing { radius: 10 } }
    }
    contentItem: Words {
        leftPadding: toggle.text === "" ? 34 : 42
        verticalAlignment: Text.AlignVCenter
        text: toggle.text
    }
}
