import QtQuick
import QtQuick.Templates as T
import Pellar.Themes

// Several lines that are being written. Whatever it stands in lets it scroll.
T.TextArea {
    id: area

    required property string placeholder
    property var takeCopied: () => false // takes what is copied when that isn't for the text

    wrapMode: TextEdit.Wrap
    textFormat: TextEdit.PlainText
    font { family: Qt.application.font.family; pixelSize: 13 }
    color: Theme.ink
    selectionColor: Qt.alpha(Theme.accent, 0.35)
    selectedTextColor: Theme.ink
    selectByMouse: true
    Accessible.name: placeholder

    Words {
        x: area.leftPadding
        y: area.topPadding
        width: parent.width - area.leftPadding - area.rightPadding
        text: area.placeholder
        font: area.font
        color: Theme.tertiary
        wrapMode: Text.Wrap
        visible: area.length === 0 && area.preeditText === ""
        Accessible.ignored: true
    }
    TextMenu { id: menu; editor: area }
    MenuCall { acceptedButtons: Qt.NoButton; onCalled: menu.openByKey() }
}
