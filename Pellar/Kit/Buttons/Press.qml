import QtQuick
import QtQuick.Templates as T
import Pellar.Kit
import Pellar.Themes

// A button without a look of its own: it is what is put into `contentItem` and `background`. All buttons begin here.
T.AbstractButton {
    id: press

    property string help // what a tooltip says, and a screen reader after the text
    property int spokenRole: Accessible.Button // for a screen reader; the toolkit passes over an Accessible.role here
    property bool isUnderPointer: hovered
    property bool isChosen // the one in force, where one of several is
    property string spokenPlace // in the list that it is a row of, such as "3 of 12"
    property real corner: 6 // how round the ring is that shows the keyboard's place
    property color ring: Theme.accent // its colour: another one on a coloured ground

    implicitWidth: implicitContentWidth + leftPadding + rightPadding
    implicitHeight: implicitContentHeight + topPadding + bottomPadding
    font { family: Qt.application.font.family; pixelSize: 13 }
    hoverEnabled: true
    focusPolicy: Qt.TabFocus // a click leaves the keyboard where it was
    Accessible.name: text || help
    Accessible.description: help // left out where the name says it
    Keys.onReturnPressed: clicked()
    Keys.onEnterPressed: clicked()
    Component.onCompleted: Presses.leaveOnlyLeft(press)
    onVisibleChanged: if (!visible && activeFocus) Qt.callLater(passKeyboardOn)
    onHoveredChanged: Tips.hover(press, help, hovered)
    onPressed: Tips.hover(press, help, false)
    onClicked: Tips.hover(press, help, false) // by a key
    onVisualFocusChanged: if (text === "") Tips.hover(press, help, visualFocus) // by the keyboard, too, one learns what a symbol does

    // To what comes after it, when it isn't needed any more.
    function passKeyboardOn() {
        if (!visible && activeFocus)
            nextItemInFocusChain().forceActiveFocus(visualFocus ? Qt.TabFocusReason : Qt.OtherFocusReason)
    }

    Loader {
        anchors.fill: parent
        active: press.visualFocus
        sourceComponent: FocusRing { radius: press.corner; color: press.ring }
    }
}
