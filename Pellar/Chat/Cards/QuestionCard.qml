import QtQuick
import Pellar.Chat
import Pellar.Kit
import Pellar.Markdown
import Pellar.Themes

// A question of an agent that wants to do something: the user allows it, allows part of it, or doesn't.
ChatCard {
    id: card

    property var pending // a PendingApproval
    property bool showsAll // also what a chat tells by itself: what exactly would be done
    // No chat tells a letter's text and recipients, nor how a long command ends.
    readonly property bool tellsAll: showsAll || (request.preview ?? "") !== "" || question.isLong
    readonly property var request: pending.request

    signal answered(var id, var answer)
    signal opened() // the card grew by its details

    // To be called where other cards above it come and go.
    function moved() {
        question.moved()
    }

    symbol: "questionmark"
    title: question.title
    detail: request.agent ? request.agent + " is asking" : ""
    exactly: question.isPlain ? request.subject : "" // others see it in the step above

    PendingQuestion { id: question; pending: card.pending; onAnswered: (id, answer) => card.answered(id, answer) }

    Words { width: parent.width; visible: text !== ""; text: card.request.why; wrapMode: Text.Wrap; font.pixelSize: 12; color: Theme.secondary }
    Column {
        width: parent.width
        spacing: 6
        visible: choices.count > 0
        Repeater {
            id: choices
            model: card.request.choices
            ChoiceRow {
                required property int index
                required property var modelData
                width: parent.width
                choice: modelData
                isKept: !question.leftOut.includes(index)
                canLeaveOut: choices.count > 1
                showsAll: card.showsAll || question.showsDetails
                onClicked: question.toggle(index)
            }
        }
    }
    Loader { width: parent.width; active: choices.count === 0 && (card.tellsAll || !question.isPlain); visible: active; sourceComponent: acted } // choices tell it themselves
    Item {
        width: parent.width
        height: buttons.height + 2
        Flow {
            id: buttons
            y: 2
            width: parent.width - (details.visible ? details.width + 8 : 0)
            spacing: 8
            PushButton { text: question.allowing; isProminent: true; enabled: choices.count === 0 || question.leftOut.length < choices.count; onClicked: question.allow() }
            PushButton {
                readonly property string place: card.request.why.startsWith("This thread") ? "this thread" : "this chat" // as it says above
                text: card.request.forSession ? "Always allow in " + place : "Always allow"
                visible: question.allowed !== ""
                onClicked: question.allowAlways()
            }
            PushButton { text: "Don't Allow"; onClicked: question.refuse() }
        }
        Press {
            id: details
            anchors { right: parent.right; verticalCenter: parent.verticalCenter }
            visible: question.hasDetails
            text: "Details"
            help: question.showsDetails ? "Hide the details" : "Show what exactly would be done"
            onClicked: {
                question.toggleDetails()
                if (question.showsDetails)
                    card.opened()
            }
            contentItem: Row {
                spacing: 4
                Words { text: details.text; font.pixelSize: 12; color: Theme.secondary }
                Chevron { anchors.verticalCenter: parent.verticalCenter; isOpen: question.showsDetails }
            }
        }
    }
    Loader { width: parent.width; active: question.allowed !== ""; visible: active; sourceComponent: always }
    Loader { width: parent.width; active: question.showsDetails && question.isPlain; visible: active; sourceComponent: exactly }

    Component {
        id: acted
        Column {
            spacing: 10
            CodeBox { width: parent.width; text: card.request.subject; lines: 4; scrolls: true }
            CodeBox { width: parent.width; text: card.request.preview ?? ""; lines: 12; scrolls: true; visible: text !== "" }
        }
    }
    Component {
        id: exactly
        Column {
            spacing: 10
            Column {
                width: parent.width
                spacing: 2
                SelectableText { width: parent.width; text: card.request.question; font.pixelSize: 11; color: Theme.secondary }
                SelectableText { width: parent.width; text: question.caller; font.pixelSize: 11; color: Theme.secondary }
            }
            Loader { width: parent.width; active: !card.tellsAll || choices.count > 0; visible: active; sourceComponent: acted }
        }
    }
    Component { id: always; SelectableText { text: question.allowed; font.pixelSize: 11; color: Theme.secondary } }
}
