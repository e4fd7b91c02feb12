import QtQuick
import QtQuick.Templates as T
import Pellar.Themes

// A line of text to fill in.
T.TextField {
    id: field

    property bool isPlain // no box around it: it stands in one
    property string name // what a screen reader says; without one, the placeholder
    property string hint // what it adds to that
    property string given // what it begins with; it follows that until the user types something else
    property string followed

    // Of what is filled in.
    function showStart() {
        if (!activeFocus)
            cursorPosition = 0
    }

    implicitWidth: 200
    implicitHeight: isPlain ? Math.ceil(contentHeight) : 28
    leftPadding: isPlain ? 0 : 9
    rightPadding: leftPadding
    verticalAlignment: TextInput.AlignVCenter
    font { family: Qt.application.font.family; pixelSize: 13 }
    color: Theme.ink
    selectionColor: Qt.alpha(Theme.accent, 0.35)
    selectedTextColor: Theme.ink
    placeholderTextColor: Theme.tertiary
    selectByMouse: true
    opacity: enabled ? 1 : 0.5
    Accessible.name: name || placeholderText
    Accessible.description: hint || (name === "" ? "" : placeholderText)
    onGivenChanged: {
        if (text !== followed)
            return
        text = given
        followed = text
        showStart()
    }
    Component.onCompleted: showStart()
    onActiveFocusChanged: if (activeFocus && (focusReason === Qt.TabFocusReason || focusReason === Qt.BacktabFocusReason)) selectAll()

    Words {
        anchors { fill: parent; leftMargin: field.leftPadding; rightMargin: field.rightPadding }
        verticalAlignment: Text.AlignVCenter
        text: field.placeholderText
        font: field.font
        color: field.placeholderTextColor
        visible: field.length === 0 && field.preeditText === ""
        Accessible.ignored: true
    }
    TextMenu { id: menu; editor: field }
    MenuCall { acceptedButtons: Qt.NoButton; onCalled: menu.openByKey() }

    background: Loader {
        active: !field.isPlain
        sourceComponent: FieldBox { isFocused: field.activeFocus }
    }
}
