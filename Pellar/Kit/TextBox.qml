import QtQuick
import QtQuick.Templates as T
import Pellar.Themes

// Several lines of text to fill in. It scrolls when they need more room than it has.
FocusScope {
    id: box

    property alias text: area.text
    property alias font: area.font
    property alias readOnly: area.readOnly
    property string placeholderText
    property string name // what a screen reader says; without one, the placeholder
    readonly property alias area: area

    signal edited()

    implicitWidth: 200
    implicitHeight: 84
    opacity: enabled ? 1 : 0.5

    FieldBox { anchors.fill: parent; isFocused: area.activeFocus }
    Flickable {
        anchors { fill: parent; margins: 1 }
        clip: true
        boundsBehavior: Flickable.StopAtBounds
        T.ScrollBar.vertical: ScrollBar { }

        T.TextArea.flickable: T.TextArea {
            id: area
            focus: true
            leftPadding: 8
            rightPadding: 10
            topPadding: 6
            bottomPadding: 6
            wrapMode: TextEdit.Wrap
            textFormat: TextEdit.PlainText
            font { family: Qt.application.font.family; pixelSize: 13 }
            color: Theme.ink
            selectionColor: Qt.alpha(Theme.accent, 0.35)
            selectedTextColor: Theme.ink
            selectByMouse: true
            Accessible.name: box.name || box.placeholderText
            Keys.onTabPressed: nextItemInFocusChain(true).forceActiveFocus(Qt.TabFocusReason)
            Keys.onBacktabPressed: nextItemInFocusChain(false).forceActiveFocus(Qt.BacktabFocusReason)
            onTextChanged: if (activeFocus) box.edited()

            Words {
                anchors { fill: parent; leftMargin: 8; rightMargin: 10; topMargin: 6 }
                text: box.placeholderText
                font: area.font
                color: Theme.tertiary
                wrapMode: Text.Wrap
                visible: area.length === 0 && area.preeditText === ""
            }
            TextMenu { editor: area }
        }
    }
}
