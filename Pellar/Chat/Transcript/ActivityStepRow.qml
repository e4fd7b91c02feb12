import QtQuick
import Pellar.Chat
import Pellar.Kit
import Pellar.Made
import Pellar.Markdown
import Pellar.Shared
import Pellar.Themes

// One step of an activity. Opened, it shows all of it.
Column {
    id: step

    required property var row // an ActivityStep
    property MadeShown shownMade: null // see ChatEntries
    property bool isOpened
    property bool isWaiting // see ActivityCard
    property string finding
    property int active: -1
    readonly property var entry: row.entry
    readonly property bool isOpen: row.hasMore && (isOpened || active >= 0)

    signal toggled()

    function place(block: int): Item {
        return whole.item?.block?.(block) ?? step
    }

    spacing: 6
    bottomPadding: isOpen ? 6 : 0

    Press {
        id: head
        width: parent.width
        enabled: step.row.hasMore
        corner: 7
        text: [step.row.label, step.row.detail].filter(words => words).join(", ")
        onClicked: step.toggled()
        contentItem: Item {
            implicitHeight: 28
            Symbol {
                x: 7 + (18 - width) / 2
                anchors.verticalCenter: parent.verticalCenter
                name: step.row.symbol
                size: 11
                weight: Font.Medium
                color: Theme.secondary
            }
            Words { id: label; x: 34; anchors.verticalCenter: parent.verticalCenter; text: step.row.label; font.weight: Font.Medium }
            Words {
                anchors { left: label.right; leftMargin: 9; right: mark.left; rightMargin: 6; verticalCenter: parent.verticalCenter }
                text: step.row.detail
                font.pixelSize: 12
                color: Theme.secondary
            }
            Loader {
                id: mark
                anchors { right: parent.right; rightMargin: 7; verticalCenter: parent.verticalCenter }
                sourceComponent: step.entry.kind !== LiveItem.Tool ? null : step.entry.succeeded !== undefined ? ended : step.isWaiting ? null : running
            }
        }
        background: Rectangle {
            radius: 7
            color: Theme.primary(head.isUnderPointer && step.row.hasMore ? 0.06 : 0)
            Behavior on color { Fade { response: Motion.small } }
        }
    }
    Loader {
        id: whole
        x: 34
        width: parent.width - 41
        active: step.isOpen
        visible: active
        sourceComponent: step.entry.kind === LiveItem.Tool ? input : step.entry.kind === LiveItem.Thinking ? thought : said
    }

    Component { id: running; Spinner { size: 12 } }
    Component {
        id: ended
        Symbol {
            name: step.entry.succeeded ? "checkmark" : "xmark"
            size: 10
            weight: Font.DemiBold
            color: step.entry.succeeded ? Theme.secondary : Theme.amber
            Accessible.role: Accessible.Graphic
            Accessible.name: step.entry.succeeded ? "Done" : "Not done"
        }
    }
    Component {
        id: input
        Column {
            spacing: 6
            CodeBox { width: parent.width; visible: text !== ""; text: step.entry.input; lines: 12 }
            Loader {
                width: parent.width
                active: step.row.file !== undefined
                visible: active
                sourceComponent: MadeFileView { file: step.row.file; shown: step.shownMade }
            }
        }
    }
    Component {
        id: thought
        StyledWords { drawn: ChatText.thought(step.entry.text, Theme.values); spacing: 4; font.pixelSize: 13; color: Theme.secondary }
    }
    Component { id: said; ReplyText { text: step.entry; finding: step.finding; active: step.active } }
}
