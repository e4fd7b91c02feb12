import QtQuick

// What waits for the user's word, in the card for its kind.
Loader {
    id: card

    property var pending // a PendingApproval
    property bool showsAll // also what a chat tells by itself
    property bool isAnother: false // another card stood here before

    signal answered(var id, var answer)
    signal opened() // the card grew by its details

    // To be called where other cards above it come and go.
    function moved() {
        item?.moved()
    }

    sourceComponent: pending.request.offer ? offer : question
    onLoaded: {
        if (isAnother)
            moved()
        isAnother = true
    }

    Component {
        id: question
        QuestionCard {
            pending: card.pending
            showsAll: card.showsAll
            onAnswered: (id, answer) => card.answered(id, answer)
            onOpened: card.opened()
        }
    }
    Component {
        id: offer
        ModelOfferCard { pending: card.pending; onAnswered: (id, answer) => card.answered(id, answer) }
    }
}
