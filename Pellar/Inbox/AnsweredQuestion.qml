import QtQuick
import Pellar.Chat
import Pellar.Kit
import Pellar.Markdown
import Pellar.Themes

// A question that was decided: what was asked, and who answered what.
Rectangle {
    id: view

    property var card // an InboxCard

    implicitHeight: all.height + 20
    radius: 10
    color: Theme.primary(0.045)

    Column {
        id: all
        x: 10
        y: 10
        width: parent.width - 20
        spacing: 8

        Item {
            width: parent.width
            height: question.height
            Words {
                id: question
                width: Math.min(implicitWidth, parent.width - asker.width - 8)
                text: view.card.question
                font.weight: Font.Medium
                wrapMode: Text.Wrap
            }
            Words {
                id: asker
                x: question.width + 8
                anchors.baseline: question.baseline
                width: Math.min(implicitWidth, parent.width / 2)
                text: view.card.caller ? view.card.caller + " · " + view.card.tool : view.card.tool
                font.pixelSize: 11
                color: Theme.secondary
            }
        }
        Rectangle {
            width: parent.width
            height: subject.height + 16
            visible: view.card.subject !== ""
            radius: 7
            color: Theme.primary(0.06)
            ShortText {
                id: subject
                x: 8
                y: 8
                width: parent.width - 16
                text: view.card.subject
                lines: 4
                font { family: Theme.monospaced; pixelSize: 11 }
            }
        }
        Item {
            width: parent.width
            height: answer.height
            Symbol {
                id: mark
                anchors.verticalCenter: parent.verticalCenter
                name: view.card.wasAllowed ? "checkmark.circle.fill" : "xmark.circle.fill"
                size: 12
                color: view.card.wasAllowed ? Qt.rgba(0.2, 0.74, 0.42, 1) : Qt.alpha(Theme.red, 0.85)
            }
            Words {
                id: answer
                x: mark.width + 6
                width: Math.min(implicitWidth, parent.width - x - time.width - 6)
                text: (view.card.by ?? "You") + " answered: " + (view.card.answer ?? "")
                font { pixelSize: 12; weight: Font.Medium }
            }
            Words {
                id: time
                x: answer.x + answer.width + 6
                anchors.baseline: answer.baseline
                text: view.card.answered ? ChatText.moment(view.card.answered) : ""
                font.pixelSize: 11
                color: Theme.secondary
            }
        }
        SelectableText {
            width: parent.width
            visible: text !== ""
            text: view.card.note ?? ""
            font.pixelSize: 12
            color: Theme.secondary
        }
    }
}
