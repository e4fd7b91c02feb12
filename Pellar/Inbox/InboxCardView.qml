import QtQuick
import Pellar.Chat
import Pellar.Kit
import Pellar.Markdown
import Pellar.Themes

// Who asks, where and why. What is put into it stands below: the question with its buttons, or what was answered.
Box {
    id: view

    property var card // an InboxCard
    property string chiefs // what the Chief of Staff has to say about it
    property string goTitle // of the button that leads to where it was asked; without one there is no button
    property date now
    default property alias below: all.data

    signal go()

    component Line: Item {
        property alias label: label.text
        property alias text: words.text
        property bool isStrong
        width: parent.width
        height: words.height
        visible: text !== ""
        Words {
            id: label
            anchors.baseline: words.baseline
            font { pixelSize: 9; weight: Font.DemiBold; letterSpacing: 0.6; capitalization: Font.AllUppercase }
            color: Theme.tertiary
        }
        SelectableText {
            id: words
            x: 70
            width: parent.width - x
            font.pixelSize: 12
            color: parent.isStrong ? Theme.ink : Theme.secondary
        }
    }

    implicitHeight: all.height + 24
    radius: 12
    fill: Theme.primary(0.04)
    line: Theme.primary(0.09)

    Column {
        id: all
        x: 12
        y: 12
        width: parent.width - 24
        spacing: 10

        Item {
            width: parent.width
            height: Math.max(partner.height, end.height)
            Symbol {
                id: symbol
                anchors.verticalCenter: parent.verticalCenter
                name: view.card.isRoutines ? "clock.arrow.2.circlepath" : "person.badge.gearshape.fill"
                size: 11
                weight: Font.Medium
                color: Theme.secondary
            }
            Words {
                id: partner
                x: symbol.width + 8
                anchors.verticalCenter: parent.verticalCenter
                width: Math.min(implicitWidth, end.x - 8 - x)
                text: view.card.partner
                font.weight: Font.DemiBold
            }
            Words {
                x: partner.x + partner.width + 8
                anchors.verticalCenter: parent.verticalCenter
                width: Math.max(0, Math.min(implicitWidth, end.x - 8 - x))
                text: view.card.chat
                font.pixelSize: 12
                color: Theme.secondary
            }
            Row {
                id: end
                anchors { right: parent.right; verticalCenter: parent.verticalCenter }
                spacing: 8
                Words {
                    anchors.verticalCenter: parent.verticalCenter
                    text: ChatText.ago(view.card.answered ?? view.card.asked, view.now)
                    font.pixelSize: 11
                    color: Theme.tertiary
                }
                PanelTextButton {
                    visible: text !== ""
                    text: view.goTitle
                    help: text === "Routines" ? "Goes to the routines, on the Activity panel" : "Goes to this chat in the main window"
                    onClicked: view.go()
                }
            }
        }
        Column {
            width: parent.width
            spacing: 5
            visible: view.card.why !== "" || view.card.request !== "" || view.chiefs !== ""
            Line { label: "Why"; text: view.card.why; isStrong: true }
            Line { label: "You asked"; text: view.card.request }
            Line { label: "Pellar"; text: view.chiefs }
        }
    }
}
