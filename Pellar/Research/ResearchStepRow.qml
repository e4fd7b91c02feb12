import QtQuick
import Pellar.Kit
import Pellar.Themes

// One step of a run, with its mark and the documents that are written in it.
Item {
    id: row

    required property var step // a ResearchStep
    property bool isAtWork
    property bool isAsking // the user
    readonly property bool isToCome: !step.isDone && !step.isCurrent

    implicitHeight: Math.max(18, words.height)
    Accessible.role: Accessible.ListItem
    Accessible.name: step.title + ", " + (step.isDone ? "Done" : step.isCurrent ? "Under way" : "To come")
    Accessible.description: asking.visible ? asking.text : step.detail

    Item {
        width: 18
        height: 18
        Spinner { anchors.centerIn: parent; visible: row.isAtWork && !row.isAsking; color: Theme.accent }
        Symbol {
            anchors.centerIn: parent
            visible: !row.isAtWork || row.isAsking
            name: row.step.isDone ? "checkmark.circle.fill" : row.step.isCurrent ? "pause.circle.fill" : "circle"
            size: 15
            color: row.step.isDone ? Theme.green : row.isAsking ? Theme.amber : Theme.tertiary
        }
    }
    Column {
        id: words
        x: 28
        width: parent.width - x
        spacing: 3
        Words {
            width: parent.width
            text: row.step.title
            font.weight: row.step.isCurrent ? Font.DemiBold : Font.Medium
            color: row.isToCome ? Theme.secondary : Theme.ink
            wrapMode: Text.Wrap
        }
        Words { width: parent.width; visible: text !== ""; text: row.step.detail; font.pixelSize: 12; color: Theme.secondary; wrapMode: Text.Wrap }
        Row {
            visible: row.isAsking
            width: parent.width
            spacing: 5
            Symbol { id: hand; name: "hand.raised.fill"; size: 12; color: Theme.amber }
            Words {
                id: asking
                width: parent.width - hand.width - 5
                text: "Waiting for your answer in the chat"
                font { pixelSize: 12; weight: Font.Medium }
                color: Theme.amber
                wrapMode: Text.Wrap
            }
        }
        Column {
            visible: !row.isToCome && row.step.parts.length > 0
            width: parent.width
            topPadding: 4
            spacing: 4
            Repeater {
                model: row.step.parts
                delegate: Item {
                    id: part
                    required property var modelData
                    width: parent ? parent.width : 0
                    height: title.height
                    Symbol {
                        y: 3
                        name: part.modelData.isDone ? "checkmark" : "circle"
                        size: 8
                        weight: Font.Bold
                        color: part.modelData.isDone ? Theme.green : Theme.tertiary
                    }
                    Words {
                        id: title
                        x: 16
                        width: parent.width - x
                        text: part.modelData.title
                        font.pixelSize: 12
                        color: part.modelData.isDone ? Theme.ink : Theme.secondary
                        wrapMode: Text.Wrap
                    }
                }
            }
        }
    }
}
