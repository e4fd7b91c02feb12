import QtQuick
import QtQuick.Templates as T
import Pellar.Chat
import Pellar.Kit
import Pellar.Markdown
import Pellar.Themes

// What a run of a routine asks. All that would be done can be read to its end before it is allowed.
Box {
    id: card

    required property var pending // a PendingApproval
    readonly property var request: pending.request

    signal answered(var id, var answer)

    // To be called where other cards above it come and go.
    function moved() {
        question.moved()
    }

    implicitHeight: column.height + 20
    radius: 8
    fill: Qt.alpha(Theme.orange, 0.1)
    line: Qt.alpha(Theme.orange, 0.35)

    PendingQuestion { id: question; pending: card.pending; onAnswered: (id, answer) => card.answered(id, answer) }

    component Raw: Box {
        property alias text: words.text
        property int most // how high it may be before it scrolls

        width: parent.width
        height: Math.min(words.height, most) + 14
        visible: text !== ""
        fill: Theme.paper
        line: Theme.primary(0.07)
        ScrollArea {
            anchors { fill: parent; topMargin: 7; bottomMargin: 7 }
            T.ScrollBar.vertical.policy: contentHeight > height ? T.ScrollBar.AlwaysOn : T.ScrollBar.AlwaysOff
            SelectableText { id: words; x: 9; width: parent.width - 24; font { family: Theme.monospaced; pixelSize: 11 } color: Theme.secondary }
        }
    }

    Column {
        id: column
        x: 10
        y: 10
        width: parent.width - 20
        spacing: 6

        Words {
            width: parent.width
            text: "Waiting on you: " + card.request.question
            wrapMode: Text.Wrap
            font { pixelSize: 12; weight: Font.Medium }
        }
        Raw { text: card.request.tool + "(" + card.request.subject + ")"; most: 70 }
        Raw { text: card.request.preview ?? ""; most: 180 }
        Repeater {
            id: choices
            model: card.request.choices
            ChoiceRow {
                required property int index
                required property var modelData
                width: column.width
                choice: modelData
                isKept: !question.leftOut.includes(index)
                canLeaveOut: choices.count > 1
                showsAll: true
                onClicked: question.toggle(index)
            }
        }
        Words { width: parent.width; visible: text !== ""; text: card.pending.run.why; font.pixelSize: Theme.caption; color: Theme.secondary; wrapMode: Text.Wrap }
        Row {
            spacing: 8
            PanelTextButton {
                text: question.allowing
                enabled: choices.count === 0 || question.leftOut.length < choices.count
                onClicked: question.allow()
            }
            PanelTextButton { text: "Don't Allow"; isDestructive: true; onClicked: question.refuse() }
        }
    }
}
