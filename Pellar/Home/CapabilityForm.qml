import QtQuick
import Pellar.Home
import Pellar.Kit
import Pellar.Themes

// What the user is asked before a piece of work begins, the files that it is given, and the button that begins it. Only the first
// question has to be answered. What is filled in stays in the request.
//   CapabilityForm { request: desk.wanted; startTitle: "Start"; startHelp: "Begins the work"; onStarted: desk.begin() }
Item {
    id: form

    required property CapabilityRequest request
    property string startTitle
    property string startHelp
    readonly property var capability: request.capability
    readonly property GivenFiles given: request.given

    signal started()

    function takeKeyboard() { questions.itemAt(0).takeKeyboard() }

    implicitHeight: column.height

    Column {
        id: column
        width: parent.width
        spacing: 14

        Repeater {
            id: questions
            model: form.capability.fields
            delegate: FormField {
                id: question
                required property var modelData
                required property int index
                readonly property string answer: form.request.answers[modelData.name] ?? ""
                title: modelData.name
                enabled: !form.request.isBeginning

                function takeKeyboard() { control.item.forceActiveFocus() }

                Loader {
                    id: control
                    width: parent.width
                    sourceComponent: [line, several, choice][question.modelData.kind]
                    Component.onCompleted: if (question.index === 0) question.takeKeyboard()
                }
                Component {
                    id: line
                    Field {
                        name: question.modelData.name
                        placeholderText: question.modelData.hint
                        text: question.answer
                        onTextEdited: form.request.answer(name, text)
                    }
                }
                Component {
                    id: several
                    TextBox {
                        implicitHeight: 62
                        name: question.modelData.name
                        placeholderText: question.modelData.hint
                        text: question.answer
                        onEdited: form.request.answer(name, text)
                    }
                }
                Component {
                    id: choice
                    Item {
                        implicitHeight: 28
                        Chooser {
                            readonly property string undecided: "Let the AI decide"
                            width: Math.min(220, parent.width)
                            name: question.modelData.name
                            options: [undecided].concat(question.modelData.options)
                            chosen: question.answer || undecided
                            listWidth: 240
                            onChose: option => form.request.answer(name, option)
                        }
                    }
                }
            }
        }
        FormField {
            visible: form.capability.takes !== ""
            title: "Files"
            note: form.capability.takes + ". Pellar works from copies in the chat's folder: yours aren't changed."
            enabled: !form.request.isBeginning
            Column {
                width: parent.width
                spacing: 5
                RowColumn {
                    spacing: 5
                    Repeater {
                        model: form.given.files
                        delegate: GivenFile { required property string modelData; file: modelData; onRemoved: form.given.remove(file) }
                    }
                }
                PanelTextButton { text: form.given.files.length === 0 ? "Add Files…" : "Add More…"; onClicked: form.given.choose(form) }
            }
        }
        Trouble { width: parent.width; text: form.request.trouble; color: Theme.red }
        Item {
            width: parent.width
            height: Math.max(hint.height, begin.height) + 4
            Spinner { id: copying; anchors.verticalCenter: parent.verticalCenter; visible: form.request.isBeginning && form.given.files.length > 0 }
            Words {
                id: hint
                anchors.verticalCenter: parent.verticalCenter
                x: copying.visible ? copying.width + 8 : 0
                width: parent.width - x - begin.width - 12
                text: copying.visible ? "Copying your files…" : "Only the first is needed: Pellar decides what you leave out."
                font.pixelSize: Theme.caption
                color: copying.visible ? Theme.secondary : Theme.tertiary
                wrapMode: Text.Wrap
            }
            PageButton {
                id: begin
                anchors { right: parent.right; verticalCenter: parent.verticalCenter }
                text: form.startTitle
                help: form.startHelp
                isProminent: true
                enabled: form.request.canBegin
                onClicked: form.started()
            }
        }
    }
    Shortcut {
        sequences: ["Ctrl+Return", "Ctrl+Enter"]
        enabled: form.visible && form.enabled && form.request.canBegin
        onActivated: form.started()
    }
    DropArea {
        anchors.fill: parent
        enabled: !form.request.isBeginning
        onEntered: drag => drag.accepted = drag.hasUrls && form.capability.takes !== ""
        onPositionChanged: drag => drag.accept(Qt.CopyAction) // or the program that they come from takes them for moved
        onDropped: drop => form.given.drop(drop.urls)
    }
}
