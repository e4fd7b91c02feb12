import QtQuick
import Pellar.Kit
import Pellar.Themes

// Where the words are typed by which a list is searched. The owner keeps them.
Box {
    id: box

    property string wanted
    property string prompt
    property string name // what a screen reader says; without one, the prompt
    property string clearing: "Clear" // what the button does that empties it

    signal wants(string words)
    signal escaped()

    function takeKeyboard() {
        field.forceActiveFocus()
    }

    height: 28
    radius: 7
    fill: Theme.primary(0.05)
    line: Theme.primary(0.12)

    Symbol {
        id: glass
        x: 9
        anchors.verticalCenter: parent.verticalCenter
        name: "magnifyingglass"
        size: 11
        weight: Font.Medium
        color: Theme.tertiary
    }
    Field {
        id: field
        anchors { left: glass.right; leftMargin: 6; right: clear.visible ? clear.left : parent.right; rightMargin: clear.visible ? 0 : 9; verticalCenter: parent.verticalCenter }
        isPlain: true
        name: box.name
        placeholderText: box.prompt
        text: box.wanted
        onTextEdited: box.wants(text)
        KeyAnswer { key: Qt.Key_Escape; enabled: field.activeFocus; onPressed: box.escaped() }
    }
    Press {
        id: clear
        anchors { right: parent.right; rightMargin: 4; verticalCenter: parent.verticalCenter }
        visible: opacity > 0
        opacity: box.wanted === "" ? 0 : 1
        help: box.clearing
        Accessible.name: "Clear what's typed"
        onClicked: {
            box.wants("")
            field.forceActiveFocus()
        }
        Behavior on opacity { Fade { response: Motion.small } }
        contentItem: Item {
            implicitWidth: 18
            implicitHeight: 28
            Symbol { anchors.centerIn: parent; name: "xmark.circle.fill"; size: 12; color: Theme.tertiary }
        }
    }
}
