import QtQuick
import Pellar.Kit
import Pellar.Made
import Pellar.Themes

// What can be done with a made file, below its card. In a narrow place only the symbols are left.
Column {
    id: bar

    required property var file // a MadeFile
    property string tool // that made it
    property var artifact // what the file stands for, where that is known
    property MadeShown shown: null // the chat's place for the page of a made thing

    readonly property var all: [
        { action: MadeAction.Details, symbol: "info.circle", title: "Details" },
        { action: MadeAction.Save, symbol: "square.and.arrow.down", title: "Save As…" },
        { action: MadeAction.Copy, symbol: "doc.on.doc", title: "Copy" },
        { action: MadeAction.Share, symbol: "square.and.arrow.up", title: "Share…" },
        { action: MadeAction.Look, symbol: "eye", title: "Quick Look" },
        { action: MadeAction.Show, symbol: "folder", title: "Show in " + Wording.fileBrowser }
    ]
    readonly property bool isFolder: artifact?.isManyFiles ?? false // its first page alone would be of no use to anybody
    readonly property var offered: all.filter(each => each.action === MadeAction.Details ? shown !== null
        : each.action === MadeAction.Share ? !isFolder : each.action !== MadeAction.Look || file.kind !== MadeFileKind.Sound)

    function run(action: int, button: Item) {
        hand.forgetTrouble()
        switch (action) {
        case MadeAction.Details:
            return artifact ? shown.open(artifact) : shown.show(file, tool)
        case MadeAction.Save:
            return hand.saveAs(bar)
        case MadeAction.Copy:
            return hand.copy()
        case MadeAction.Share:
            return sharing.popup(button, 0, button.height + 4)
        case MadeAction.Look:
            return Previews.show(file.content, file.name)
        case MadeAction.Show:
            return hand.show(file.path)
        }
    }

    spacing: 4

    MadeFileActions { id: hand; content: bar.isFolder ? bar.artifact.id : bar.file.content; name: bar.isFolder ? "" : bar.file.name }
    ShareMenu { id: sharing; actions: hand }
    Row {
        id: row

        readonly property bool hasWords: measure.width <= bar.width

        x: -5
        spacing: 2
        Repeater { model: bar.offered; delegate: action }
    }
    // How wide the row is with all its words.
    Row {
        id: measure
        visible: false
        spacing: 2
        Repeater {
            model: bar.offered
            delegate: Item {
                required property var modelData
                width: words.implicitWidth + 33
                height: 1
                Words { id: words; text: modelData.action === MadeAction.Copy ? "Copied" : modelData.title; font { pixelSize: 12; weight: Font.Medium } }
            }
        }
    }
    Trouble { x: 7; width: parent.width - x; text: hand.trouble; color: Theme.red }

    Component {
        id: action
        Press {
            id: button

            required property var modelData
            readonly property bool isCopied: modelData.action === MadeAction.Copy && hand.isCopied

            text: modelData.title
            help: hand.help(modelData.action, bar.file.kind)
            onClicked: bar.run(modelData.action, button)
            contentItem: Item {
                implicitWidth: face.width + (row.hasWords ? 14 : 12)
                implicitHeight: 24
                Row {
                    id: face
                    anchors.centerIn: parent
                    spacing: 5
                    opacity: button.isUnderPointer ? 1 : 0.72
                    Item {
                        width: 14
                        height: 24
                        Symbol { anchors.centerIn: parent; name: button.isCopied ? "checkmark" : button.modelData.symbol; size: 11; weight: Font.Medium }
                    }
                    Words {
                        anchors.verticalCenter: parent.verticalCenter
                        visible: row.hasWords
                        text: button.isCopied ? "Copied" : button.text
                        font { pixelSize: 12; weight: Font.Medium }
                    }
                }
            }
            background: Rectangle {
                radius: 6
                color: Theme.primary(button.isUnderPointer ? 0.09 : 0)
                Behavior on color { Fade { response: Motion.small } }
            }
        }
    }
}
