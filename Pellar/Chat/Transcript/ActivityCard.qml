import QtQuick
import Pellar.Chat
import Pellar.Kit
import Pellar.Made
import Pellar.Themes

// What an agent did in one turn: one line, and the steps when it is open.
Item {
    id: card

    property var activity // a ChatActivity
    property MadeShown shownMade: null // see ChatEntries
    property bool isOpen
    property bool isWaiting // for the user: until then nothing moves
    property var opened: ({}) // the steps that the user opened, by their ids
    property string finding
    property var at // the hit that the search has come to, when it lies in one of the steps

    signal toggled()
    signal stepToggled(int id)

    // The item of a step, or of one block of what was said in it, to scroll to.
    function place(entry: int, block: int): Item {
        for (let row = 0; steps.item && row < steps.item.count; ++row)
            if (steps.item.itemAt(row).row.id === entry)
                return steps.item.itemAt(row).place(block)
        return card
    }

    implicitHeight: all.height + 24

    CardGround { anchors.fill: parent }
    Column {
        id: all
        x: 12
        y: 12
        width: parent.width - 24

        Press {
            id: head
            width: parent.width
            corner: 8
            text: card.activity.title + (card.activity.detail ? ", " + card.activity.detail : "")
            help: card.isOpen ? "Hide the steps" : "Show the steps"
            Accessible.description: card.isOpen ? "Hides the steps" : "Shows the steps"
            onClicked: card.toggled()
            contentItem: Item {
                implicitHeight: Math.max(32, words.height)
                CardTile { anchors.verticalCenter: parent.verticalCenter; symbol: "checklist"; isBusy: card.activity.isRunning && !card.isWaiting }
                Column {
                    id: words
                    x: 44
                    anchors.verticalCenter: parent.verticalCenter
                    width: parent.width - x - 24
                    spacing: 2
                    Words { width: parent.width; text: card.activity.title; font { pixelSize: 14; weight: Font.Medium } }
                    Words { width: parent.width; visible: text !== ""; text: card.activity.detail; font.pixelSize: 12; color: Theme.secondary }
                }
                Chevron {
                    anchors { right: parent.right; rightMargin: 2; verticalCenter: parent.verticalCenter }
                    isOpen: card.isOpen
                    size: 10
                    color: head.isUnderPointer || card.isOpen ? Theme.ink : Theme.secondary
                }
            }
        }
        Item { width: 1; height: 12; visible: card.isOpen }
        Rectangle { width: parent.width; height: 1; color: Theme.primary(0.08); visible: card.isOpen }
        Item { width: 1; height: 8; visible: card.isOpen }
        Loader { id: steps; width: parent.width; active: card.isOpen; visible: active; sourceComponent: list }
    }

    Component {
        id: list
        Column {
            readonly property alias count: rows.count
            function itemAt(row: int): Item { return rows.itemAt(row) }

            spacing: 1
            opacity: 0
            Component.onCompleted: opacity = 1
            Behavior on opacity { Fade { response: Motion.small } }

            ActivitySteps { id: model; activity: card.activity }
            Repeater {
                id: rows
                model: model.rows
                ActivityStepRow {
                    width: parent.width
                    shownMade: card.shownMade
                    isOpened: card.opened[row.id] === true
                    isWaiting: card.isWaiting
                    finding: card.finding
                    active: card.at?.entry === row.id ? card.at.index : -1
                    onToggled: card.stepToggled(row.id)
                }
            }
        }
    }
}
