import QtQuick
import QtQuick.Templates as T
import Pellar.Chat
import Pellar.Kit
import Pellar.Markdown
import Pellar.Themes

// A message that is written with formats, in all the room there is.
FocusScope {
    id: large

    required property string placeholder
    required property var takeCopied // see WritingArea
    readonly property alias draft: draft
    readonly property alias area: area

    signal written() // soon after something was
    signal submitted()
    signal closed()

    function answer(event: var): bool {
        if (event.matches(StandardKey.Undo))
            draft.undo()
        else if (event.matches(StandardKey.Redo))
            draft.redo()
        else if (event.matches(StandardKey.Copy))
            area.copy()
        else if (event.matches(StandardKey.Cut))
            area.cut()
        else if (event.matches(StandardKey.Paste))
            takeCopied() || area.paste()
        else if (event.key !== Qt.Key_Return && event.key !== Qt.Key_Enter)
            return false
        else if (area.preeditText !== "")
            Qt.inputMethod.commit()
        else if (event.modifiers & Qt.ControlModifier)
            submitted()
        else if (event.modifiers & ~Qt.KeypadModifier)
            draft.breakLine()
        else
            draft.startNewLine()
        return true
    }

    DraftEditor { id: draft; area: area }
    Timer { id: pause; interval: 300; onTriggered: large.written() }
    Component.onDestruction: {
        if (area.preeditText !== "") // it would go with the text's item
            area.insert(area.cursorPosition, area.preeditText)
        if (pause.running)
            written()
    }

    Row {
        id: formats
        x: 10
        y: 6
        height: 32
        spacing: 2

        component Format: FormatButton { anchors.verticalCenter: parent.verticalCenter }

        Format {
            symbol: "bold"; help: "Bold (" + Wording.commandKey + "B)"; shortcut: "Ctrl+B"
            isChosen: draft.looks.isBold
            onClicked: draft.toggle(DraftEditor.Bold)
        }
        Format {
            symbol: "italic"; help: "Italic (" + Wording.commandKey + "I)"; shortcut: "Ctrl+I"
            isChosen: draft.looks.isItalic
            onClicked: draft.toggle(DraftEditor.Italic)
        }
        Format {
            symbol: "underline"; help: "Underline (" + Wording.commandKey + "U)"; shortcut: "Ctrl+U"
            isChosen: draft.looks.isUnderlined
            onClicked: draft.toggle(DraftEditor.Underlined)
        }
        Item {
            width: 11
            height: parent.height
            Rectangle { anchors.centerIn: parent; width: 1; height: 16; color: Theme.primary(0.16) }
        }
        Format {
            symbol: "list.bullet"; help: "Bulleted list"
            isChosen: draft.list === RichDraft.Bullets
            onClicked: draft.toggleList(RichDraft.Bullets)
        }
        Format {
            symbol: "list.number"; help: "Numbered list"
            isChosen: draft.list === RichDraft.Numbers
            onClicked: draft.toggleList(RichDraft.Numbers)
        }
        Format { symbol: "textformat.size"; help: "Heading"; isChosen: draft.looks.isHeading; onClicked: draft.toggleHeading() }
    }
    BoxButton {
        anchors { right: parent.right; rightMargin: 6; verticalCenter: formats.verticalCenter }
        symbol: "xmark"
        help: "Close the large box (Escape)"
        onClicked: large.closed()
    }

    Flickable {
        anchors { fill: parent; topMargin: 42; leftMargin: 11; rightMargin: 11; bottomMargin: 46 }
        clip: true
        boundsBehavior: Flickable.StopAtBounds
        T.ScrollBar.vertical: ScrollBar { }

        T.TextArea.flickable: WritingArea {
            id: area
            focus: true
            leftPadding: 5
            rightPadding: 5
            placeholder: large.placeholder
            takeCopied: large.takeCopied
            font.pixelSize: 15
            Keys.onTabPressed: nextItemInFocusChain(true).forceActiveFocus(Qt.TabFocusReason)
            Keys.onBacktabPressed: nextItemInFocusChain(false).forceActiveFocus(Qt.BacktabFocusReason)
            Keys.onPressed: event => event.accepted = large.answer(event)
            onTextChanged: pause.start() // not anew: dictated words come without a pause

            function copy() { draft.copy() }
            function paste() { draft.paste() }
            function cut() {
                draft.copy()
                remove(selectionStart, selectionEnd)
            }
        }
    }
    KeyAnswer { key: Qt.Key_Escape; onPressed: large.closed() }
}
