import QtQuick
import QtQuick.Templates as T
import Pellar.Kit
import Pellar.Themes

// Something that is on or off. The owner keeps it: Toggle { text: "…"; checked: settings.isOn; onToggled: settings.isOn = checked }
T.Switch {
    id: control

    readonly property int spokenRole: Accessible.CheckBox

    implicitWidth: implicitContentWidth
    implicitHeight: Math.max(implicitContentHeight, 20)
    opacity: enabled ? 1 : 0.5
    focusPolicy: Qt.TabFocus
    Accessible.name: text
    Keys.onReturnPressed: { toggle(); toggled() }
    Keys.onEnterPressed: { toggle(); toggled() }
    Component.onCompleted: Presses.heed(this)

    indicator: Rectangle {
        y: Math.round((control.height - height) / 2)
        width: 34
        height: 20
        radius: 10
        color: control.checked ? Theme.accent : Theme.primary(0.16)
        Behavior on color { Fade { response: Motion.selection } }

        Rectangle {
            x: control.checked ? 16 : 2
            y: 2
            width: 16
            height: 16
            radius: 8
            color: "white"
            border.color: Qt.rgba(0, 0, 0, 0.08)
            Behavior on x { Spring { response: Motion.selection } }
        }
        Loader { anchors.fill: parent; active: control.visualFocus; sourceComponent: FocusRing { radius: 10 } }
    }
    contentItem: Words {
        leftPadding: control.text === "" ? 34 : 42
        verticalAlignment: Text.AlignVCenter
        text: control.text
    }
}
