import QtQuick
import Pellar.Chat
import Pellar.Kit
import Pellar.Made
import Pellar.Shared
import Pellar.Themes

// One made thing: its picture, how far it has come, and what can be done with it.
ScrollArea {
    id: page

    required property var artifact // an Artifact
    property Sites sites
    property var site // undefined for what no browser shows
    property bool isInChat // it is shown in the chat that made it
    property bool isStacked
    readonly property bool hasFile: artifact.file !== ""
    readonly property var facts: {
        const facts = [["Made", ChatText.ago(artifact.at, new Date())]]
        if (artifact.creation)
            facts.push(["Progress", artifact.progress || "Finished"])
        if (artifact.project !== "")
            facts.push(["Project", artifact.project])
        if (artifact.partOf !== "")
            facts.push(["Part of", artifact.partOf])
        if (site)
            facts.push(["Running", site.address || "Not running"])
        if (hasFile)
            facts.push(["File", artifact.file.slice(artifact.file.lastIndexOf("/") + 1)])
        if (artifact.folder !== "")
            facts.push(["Folder", artifact.folder])
        if (artifact.session === "" && !isInChat)
            facts.push(["Chat", "The chat that made it isn't kept"])
        return facts
    }

    signal asked(var summon)

    MadeFileActions { id: actions; content: page.artifact.file; name: content.slice(content.lastIndexOf("/") + 1) }

    Grid {
        id: columns
        readonly property real room: page.width - 48
        padding: 24
        columnSpacing: 24
        rowSpacing: 20
        columns: page.isStacked || room < 560 ? 1 : 2

        Column {
            width: columns.columns === 1 ? Math.min(420, columns.room) : Math.min(420, (columns.room - 24) / 2)
            spacing: 18
            Press {
                width: parent.width
                corner: 12
                text: page.artifact.title
                enabled: page.hasFile
                onClicked: Previews.show(page.artifact.file, actions.name)
                contentItem: ArtifactLook { implicitHeight: width * 3 / 4; artifact: page.artifact; side: 420; radius: 12 }
                DraggableFile { file: page.artifact.dragged }
            }
            Rectangle {
                width: parent.width
                height: stages.height + 28
                visible: page.artifact.stages.length > 0
                radius: 12
                color: Theme.primary(0.04)
                border.color: Theme.primary(0.14)
                Column {
                    id: stages
                    x: 14
                    y: 14
                    width: parent.width - 28
                    spacing: 8
                    Words { text: "STAGES"; font { pixelSize: 10; weight: Font.DemiBold; letterSpacing: 0.6 } color: Theme.secondary }
                    Repeater {
                        model: page.artifact.stages
                        delegate: Item {
                            required property var modelData
                            readonly property bool isDone: !isNaN(modelData.finished)
                            width: stages.width
                            height: 18
                            Symbol {
                                anchors.verticalCenter: parent.verticalCenter
                                name: parent.isDone ? "checkmark.circle.fill" : "circle"
                                color: parent.isDone ? Theme.green : Theme.tertiary
                            }
                            Words {
                                x: 22
                                anchors.verticalCenter: parent.verticalCenter
                                text: parent.modelData.name.charAt(0).toUpperCase() + parent.modelData.name.slice(1)
                                font.pixelSize: 12
                                color: parent.isDone ? Theme.ink : Theme.secondary
                            }
                            Words {
                                anchors { right: parent.right; verticalCenter: parent.verticalCenter }
                                text: parent.isDone ? ChatText.ago(parent.modelData.finished, new Date()) : "Not yet"
                                font.pixelSize: 11
                                color: Theme.secondary
                            }
                        }
                    }
                }
            }
        }
        Column {
            id: words
            width: columns.columns === 1 ? Math.min(440, columns.room) : Math.min(440, (columns.room - 24) / 2)
            spacing: 14
            Column {
                width: parent.width
                spacing: 5
                Words { width: parent.width; text: page.artifact.title; font { pixelSize: Theme.title; weight: Font.DemiBold } wrapMode: Text.Wrap }
                Row {
                    spacing: 6
                    Symbol { anchors.verticalCenter: parent.verticalCenter; name: page.artifact.symbol; size: 12; color: Theme.secondary }
                    Words { text: page.artifact.kindTitle; font.pixelSize: 12; color: Theme.secondary }
                }
            }
            Column {
                width: parent.width
                Repeater {
                    model: page.facts
                    delegate: Item {
                        required property var modelData
                        width: words.width
                        height: value.height + 15
                        Words { y: 7; text: parent.modelData[0]; font.pixelSize: 12; color: Theme.secondary }
                        Words {
                            id: value
                            x: 94
                            y: 7
                            width: parent.width - x
                            text: parent.modelData[1]
                            font.pixelSize: 12
                            wrapMode: Text.WrapAnywhere
                            maximumLineCount: 2
                            elide: Text.ElideMiddle
                        }
                        Rectangle { anchors.bottom: parent.bottom; width: parent.width; height: 1; color: Theme.primary(0.14) }
                    }
                }
            }
            Trouble { text: page.site ? page.site.trouble : ""; color: Theme.red }
            Flow {
                width: parent.width
                spacing: 8
                Spinner { visible: starting.visible; size: 14 }
                Words {
                    id: starting
                    visible: page.site !== undefined && page.site.isStarting
                    text: page.site && page.site.isProgram ? "Building and starting…" : "Starting…"
                    font.pixelSize: 12
                    color: Theme.secondary
                }
                PageButton { visible: page.site !== undefined && !page.site.isStarting; text: "Open in Browser"; isProminent: true; onClicked: page.sites.browse(page.artifact.id) }
                PageButton {
                    visible: page.site !== undefined && !page.site.isStarting
                    text: page.site && page.site.isRunning ? "Stop" : "Start"
                    onClicked: page.site.isRunning ? page.sites.stop(page.artifact.id) : page.sites.start(page.artifact.id)
                }
                PageButton { visible: !page.site && page.hasFile; text: "Open"; isProminent: true; onClicked: Links.openFile(page.artifact.file) }
                PageButton { visible: !page.site && page.hasFile && Previews.canShow(page.artifact.file); text: "Quick Look"; onClicked: Previews.show(page.artifact.file, actions.name) }
            }
            Flow {
                width: parent.width
                spacing: 8
                visible: !page.site && page.hasFile
                PageButton { text: "Save As…"; help: "Saves a copy where you choose"; onClicked: actions.saveAs(page) }
                PageButton { text: actions.isCopied ? "Copied" : "Copy"; help: "Copies it, to paste somewhere else"; onClicked: actions.copy() }
                PageButton { text: "Share…"; help: "Sends it with Mail and the like"; onClicked: actions.mail() }
            }
            Trouble { text: actions.trouble; color: Theme.red }
            Flow {
                width: parent.width
                spacing: 8
                PageButton {
                    visible: page.artifact.session !== "" && !page.isInChat
                    text: "Go to Chat"
                    help: "Goes to the chat this was made in"
                    onClicked: page.asked(Summons.session(page.artifact.session))
                }
                PageButton {
                    visible: page.hasFile || page.artifact.folder !== ""
                    text: "Show in " + Wording.fileBrowser
                    onClicked: Links.show(page.artifact.file || page.artifact.folder)
                }
            }
            Words {
                width: parent.width
                visible: !page.hasFile && !page.site
                text: "There's nothing to open yet: it isn't far enough along."
                font.pixelSize: Theme.caption
                color: Theme.tertiary
                wrapMode: Text.Wrap
            }
        }
    }
}
