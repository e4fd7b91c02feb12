import QtQuick
import QtQuick.Templates as T
import Pellar.Home
import Pellar.Kit
import Pellar.Shared
import Pellar.Themes

// One ready start: what it is, and a few questions. Only the first has to be answered.
ScrollArea {
    id: page

    required property var capability
    required property QuickStart starts
    property string folder // of the chat that is to do the work
    property var workspace // in which that chat is
    property var begunIn // the same when the work was begun: the user may have left it before the files are copied
    property var answers: starts.kept(capability.id)
    readonly property bool canStart: starts.canStart(capability, answers) && !starting.isAwaited

    signal started(string text, var files, var workspace)

    function answer(name: string, words: string) {
        answers = Object.assign({}, answers, { [name]: words })
        starts.keep(capability.id, answers)
    }
    function start() {
        if (!canStart)
            return
        begunIn = workspace
        starts.prepare(capability, answers, given.files, folder, starting)
    }

    Component.onDestruction: starts.keep(capability.id, {}) // it was begun, or another is opened

    GivenFiles { id: given }
    Outcome { id: starting; onCame: request => page.started(request.words, request.files, page.begunIn) }

    Row {
        padding: 24
        spacing: 24
        width: page.width

        CapabilityPicture {
            id: art
            width: Math.min(380, (page.width - 72) * 0.42)
            height: width / 1.5
            radius: 12
            line: Theme.primary(0.14)
            capability: page.capability.id
        }
        Column {
            id: column
            width: Math.min(460, page.width - art.width - 72)
            spacing: 14

            Words { width: parent.width; text: page.capability.title; font { pixelSize: Theme.title; weight: Font.DemiBold } }
            Words { width: parent.width; text: page.capability.detail; color: Theme.secondary; wrapMode: Text.Wrap; lineHeight: 1.15 }

            Repeater {
                id: questions
                model: page.capability.fields
                delegate: FormField {
                    id: question
                    required property var modelData
                    required property int index
                    title: modelData.name
                    enabled: !starting.isAwaited

                    Loader {
                        width: parent.width
                        sourceComponent: [line, several, choice][question.modelData.kind]
                        Component.onCompleted: if (question.index === 0) item.forceActiveFocus()
                    }
                    Component {
                        id: line
                        Field {
                            name: question.modelData.name
                            placeholderText: question.modelData.hint
                            given: page.answers[name] ?? ""
                            onTextEdited: page.answer(name, text)
                        }
                    }
                    Component {
                        id: several
                        TextBox {
                            implicitHeight: 62
                            name: question.modelData.name
                            placeholderText: question.modelData.hint
                            given: page.answers[name] ?? ""
                            onEdited: page.answer(name, text)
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
                                chosen: page.answers[name] || undecided
                                listWidth: 240
                                onChose: option => page.answer(name, option)
                            }
                        }
                    }
                }
            }
            FormField {
                visible: page.capability.takes !== ""
                title: "Files"
                note: page.capability.takes + ". Pellar works from copies in the chat's folder: yours aren't changed."
                Column {
                    width: parent.width
                    spacing: 5
                    Repeater {
                        model: given.files
                        delegate: GivenFile { required property string modelData; file: modelData; onRemoved: given.remove(file) }
                    }
                    PanelTextButton { text: given.files.length === 0 ? "Add Files…" : "Add More…"; onClicked: given.choose(page) }
                }
            }
            Trouble { width: parent.width; text: starting.trouble; color: Theme.red }
            Item {
                width: parent.width
                height: Math.max(hint.height, begin.height) + 4
                Words {
                    id: hint
                    anchors.verticalCenter: parent.verticalCenter
                    width: parent.width - begin.width - 12
                    text: "Only the first is needed: Pellar decides what you leave out."
                    font.pixelSize: Theme.caption
                    color: Theme.tertiary
                    wrapMode: Text.Wrap
                }
                PageButton {
                    id: begin
                    anchors { right: parent.right; verticalCenter: parent.verticalCenter }
                    text: "Start with Pellar"
                    help: "Begins a new chat with Pellar with this request (" + Wording.commandKey + "Return)"
                    Accessible.name: text
                    isProminent: true
                    enabled: page.canStart
                    onClicked: page.start()
                }
            }
        }
    }
    Shortcut { sequences: ["Ctrl+Return", "Ctrl+Enter"]; enabled: page.visible && page.enabled; onActivated: page.start() }
    DropArea {
        parent: page
        anchors.fill: parent
        onEntered: drag => drag.accepted = drag.hasUrls && page.capability.takes !== ""
        onDropped: drop => given.drop(drop.urls)
    }
}
