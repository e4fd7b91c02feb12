import QtQuick
import QtQuick.Templates as T
import Pellar.Kit
import Pellar.Themes

// The text of a message that is being written.
T.TextArea {
    id: area

    required property string placeholder

    wrapMode: TextEdit.Wrap
    textFormat: TextEdit.PlainText
    font { family: Qt.application.font.family; pixelSize: 15 }
    color: Theme.ink
    selectionColor: Qt.alpha(Theme.accent, 0.35)
    selectedTextColor: Theme.ink
    selectByMouse: true
    Accessible.name: placeholder

    Words {
        x: area.leftPadding
        width: parent.width - area.leftPadding - area.rightPadding
        text: area.placeholder
        font: area.font
        color: Theme.tertiary
        visible: area.length === 0 && area.preeditText === ""
    }
    TextMenu { editor: area }
}
