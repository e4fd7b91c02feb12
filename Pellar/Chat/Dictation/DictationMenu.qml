import QtQuick
import Pellar.Chat
import Pellar.Kit
import Pellar.Themes

// The microphone and the language for dictation, and how loud the user is heard. It listens while it is open.
Popover {
    id: menu

    readonly property bool usesUsual: !meter.microphones.some(microphone => microphone.id === DictationSettings.microphone)
    property var languages: []

    isRightAligned: true
    onAboutToShow: {
        languages = DictationSettings.languages()
        meter.listen(DictationSettings.microphone)
    }
    onAboutToHide: {
        choices.close()
        meter.stop()
    }

    function choose(id: string) {
        DictationSettings.microphone = id
        meter.listen(id)
    }

    MicrophoneMeter { id: meter }

    Column {
        width: 298
        spacing: 2

        Item {
            width: parent.width
            height: 28
            Symbol {
                id: mic
                x: 10
                anchors.verticalCenter: parent.verticalCenter
                name: "mic"
                size: 13
                color: Theme.secondary
            }
            Rectangle {
                anchors { left: mic.right; leftMargin: 10; right: parent.right; rightMargin: 10; verticalCenter: parent.verticalCenter }
                height: 5
                radius: 2.5
                color: Theme.primary(0.1)
                Accessible.role: Accessible.ProgressBar
                Accessible.name: "Microphone level"
                Accessible.description: Math.floor(meter.level * 100) + " percent"

                Rectangle {
                    objectName: "level"
                    width: Math.max(5, parent.width * meter.level)
                    height: parent.height
                    radius: 2.5
                    color: Theme.accentInk
                    opacity: meter.level > 0 ? 1 : 0.35
                    Behavior on width { NumberAnimation { duration: 80 } }
                }
            }
        }
        DictationMenuRow {
            width: parent.width
            text: meter.usual ? "Default - " + meter.usual.name : "Default"
            isChosen: menu.usesUsual
            onClicked: menu.choose("")
        }
        Repeater {
            model: meter.microphones
            delegate: DictationMenuRow {
                required property var modelData
                width: parent.width
                text: modelData.name
                isChosen: !menu.usesUsual && modelData.id === DictationSettings.microphone
                onClicked: menu.choose(modelData.id)
            }
        }
        Item {
            width: parent.width
            height: 11
            Rectangle { y: 5; width: parent.width; height: 1; color: Theme.primary(0.14) }
        }
        Words {
            x: 10
            height: 22
            verticalAlignment: Text.AlignVCenter
            text: "Dictation settings"
            font.pixelSize: 12
            color: Theme.secondary
        }
        DictationMenuRow {
            id: language
            width: parent.width
            text: "Language"
            goesOn: true
            value: DictationSettings.title(DictationSettings.language, menu.languages)
            onClicked: choices.open()

            Popover {
                id: choices
                onAboutToShow: standBeside()
                onOpened: list.takeKeyboard()

                // Over its row where there is no room beside it.
                function standBeside() {
                    const row = language.mapToItem(null, 0, 0), room = language.Window.window.width
                    x = row.x + language.width + 12 + width < room ? language.width + 12
                        : row.x - 12 - width > 0 ? -12 - width : language.width - width
                }

                DictationLanguages { id: list; languages: menu.languages; onDone: choices.close() }
            }
        }
    }
}
