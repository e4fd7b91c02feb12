import QtQuick
import Pellar.Chat
import Pellar.Kit
import Pellar.Themes

// A model that an agent needs and the user hasn't added: the user adds it or doesn't.
ChatCard {
    id: card

    property var pending // a PendingApproval with an offer
    readonly property var request: pending.request

    signal answered(var id, var answer)

    // To be called where other cards above it come and go.
    function moved() {
        question.moved()
    }

    component Line: Words { wrapMode: Text.Wrap; lineHeight: 1.15; font.pixelSize: 12 }

    symbol: "sparkles.rectangle.stack"
    title: "Add " + request.offer.model.name + " to your models?"
    detail: request.agent ? request.agent + " · AI Models" : "AI Models"

    PendingQuestion { id: question; pending: card.pending; onAnswered: (id, answer) => card.answered(id, answer) }

    Line { width: parent.width; text: card.request.offer.why; color: Theme.secondary }
    Rectangle {
        width: parent.width
        height: facts.height + 8
        radius: 8
        color: Theme.primary(0.05)
        Column {
            id: facts
            y: 4
            width: parent.width
            Repeater {
                model: question.offered
                Item {
                    id: fact
                    required property var modelData
                    width: facts.width
                    height: value.height + 8
                    Line { x: 10; y: 4; width: 72; text: fact.modelData.label; color: Theme.secondary }
                    Line { id: value; x: 92; y: 4; width: parent.width - x - 10; text: fact.modelData.value }
                }
            }
        }
    }
    Flow {
        width: parent.width
        topPadding: 2
        spacing: 8
        PushButton { text: "Add"; isProminent: true; onClicked: question.allow() }
        PushButton { text: "Don't Add"; onClicked: question.refuse() }
    }
}
