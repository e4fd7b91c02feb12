import QtQuick
import Pellar.Chat
import Pellar.Kit
import Pellar.Themes

// The languages in which one can dictate, to be searched and chosen from.
Column {
    id: list

    required property var languages

    readonly property var found: DictationSettings.found(words.text, languages)
    readonly property bool isWhole: words.text.trim() === ""

    signal done()

    function choose(id: string) {
        DictationSettings.language = id
        done()
    }
    function takeKeyboard() {
        words.forceActiveFocus()
    }

    width: 270

    Item {
        width: parent.width
        height: 36
        Field {
            id: words
            anchors { left: parent.left; right: parent.right; margins: 14; verticalCenter: parent.verticalCenter }
            isPlain: true
            placeholderText: "Search languages"
        }
    }
    Rectangle { width: parent.width; height: 1; color: Theme.primary(0.14) }
    ScrollArea {
        width: parent.width
        height: Math.min(rows.height + 12, 420)
        contentHeight: rows.height + 12

        Column {
            id: rows
            x: 6
            y: 6
            width: list.width - 12
            spacing: 2

            DictationMenuRow {
                width: parent.width
                visible: list.isWhole
                text: "Auto"
                isChosen: !list.languages.some(language => language.id === DictationSettings.language)
                onClicked: list.choose("")
            }
            Repeater {
                model: list.found
                delegate: DictationMenuRow {
                    required property var modelData
                    width: rows.width
                    text: modelData.name
                    isChosen: modelData.id === DictationSettings.language
                    onClicked: list.choose(modelData.id)
                }
            }
            Words {
                width: parent.width
                padding: 10
                visible: list.found.length === 0 && words.text !== ""
                text: "No language by that name."
                font.pixelSize: 12
                color: Theme.secondary
            }
        }
    }
}
