import QtQuick
import QtQuick.Templates as T

// Several lines of text to fill in. It scrolls when they need more room than it has.
FocusScope {
    id: box

    property alias text: area.text
    property alias font: area.font
    property alias readOnly: area.readOnly
    property string placeholderText
    property string name // what a screen reader says; without one, the placeholder
    property string hint // what it adds to that
    property string given // what it begins with; it follows that until the user types something else
    property string followed
    readonly property real textHeight: area.contentHeight + area.topPadding + area.bottomPadding

    signal edited()

    implicitWidth: 200
    implicitHeight: 84
    opacity: enabled ? 1 : 0.5
    onGivenChanged: {
        if (text !== followed)
            return
        text = given
        followed = text
    }

    FieldBox { anchors.fill: parent; isFocused: area.activeFocus }
    Flickable {
        anchors { fill: parent; margins: 1 }
        clip: true
        boundsBehavior: Flickable.StopAtBounds
        T.ScrollBar.vertical: ScrollBar { }

        T.TextArea.flickable: WritingArea {
            id: area
            focus: true
            placeholder: box.placeholderText
            leftPadding: 8
            rightPadding: 10
            topPadding: 6
            bottomPadding: 6
            Accessible.name: box.name || placeholder
            Accessible.description: box.hint || (box.name === "" ? "" : placeholder)
            Keys.onTabPressed: nextItemInFocusChain(true).forceActiveFocus(Qt.TabFocusReason)
            Keys.onBacktabPressed: nextItemInFocusChain(false).forceActiveFocus(Qt.BacktabFocusReason)
            onTextChanged: if (activeFocus) box.edited()
        }
    }
}
