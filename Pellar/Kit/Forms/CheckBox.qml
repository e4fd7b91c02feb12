import QtQuick
import QtQuick.Templates as T
import Pellar.Kit
import Pellar.Themes

// One of several things that can be ticked.
T.CheckBox {
    id: box

    readonly property int spokenRole: Accessible.CheckBox

    implicitWidth: implicitContentWidth
    implicitHeight: Math.max(implicitContentHeight, 16)
    opacity: enabled ? 1 : 0.5
    focusPolicy: Qt.TabFocus
    Accessible.name: text
    Keys.onReturnPressed: { toggle(); toggled() }
    Keys.onEnterPressed: { toggle(); toggled() }
    Component.onCompleted: Presses.heed(this)

    indicator: Item {
        y: Math.round((box.height - height) / 2)
        width: 16
        height: 16
        Box { anchors.fill: parent; radius: 4; fill: Theme.isLight ? Qt.rgba(1, 1, 1, 0.72) : Qt.rgba(0, 0, 0, 0.22); line: Theme.primary(0.22); visible: !box.checked }
        Plate { anchors.fill: parent; radius: 4; fill: Theme.chosen; visible: box.checked }
        Symbol { anchors.centerIn: parent; visible: box.checked; name: "checkmark"; size: 9; weight: Font.Bold; color: Theme.inkOnChosen }
        Loader { anchors.fill: parent; active: box.visualFocus; sourceComponent: FocusRing { radius: 4 } }
    }
    contentItem: Words {
        leftPadding: box.text === "" ? 16 : 23
        verticalAlignment: Text.AlignVCenter
        text: box.text
    }
}
