import QtQuick
import Pellar.Kit
import Pellar.Themes

// What a page says or asks. It lies over that page alone: everything else in the window can be used meanwhile. It takes the keyboard only from
// the page, which gets it back, and never a key that was meant for the page: it waits until the user pauses. Where they write in the page, or
// an agent has brought the question up, they turn to it themselves, with F6 or the mouse.
Item {
    id: card

    property var question // a PageQuestion, or undefined
    property Item page // that asks
    property Item lender // the page that gets the keyboard back from the card

    signal answered(bool agrees)

    function passKeyboard() {
        const owner = lender // it had the question before
        lender = null
        if (owner)
            (owner.visible ? owner : page).forceActiveFocus()
        pause.stop()
        if (question?.isWished)
            takeKeyboard()
        else if (question && !question.isAgents)
            pause.start()
    }
    function takeKeyboard() {
        if (question && page.activeFocus)
            (question.isAboutLeaving || question.isAboutSending ? refuse : agree).forceActiveFocus(Qt.TabFocusReason)
    }

    onQuestionChanged: Qt.callLater(passKeyboard)
    visible: question !== undefined
    Accessible.role: Accessible.Dialog
    Accessible.name: question?.title ?? ""
    Accessible.description: "F6 leads to its buttons"

    Timer { id: pause; interval: 700; onTriggered: if (!card.page.touch.isWriting()) card.takeKeyboard() }
    Connections { target: card.page?.touch ?? null; function onTouched() { if (pause.running) pause.restart() } }
    KeyAnswer { key: Qt.Key_F6; enabled: card.page?.activeFocus ?? false; onPressed: card.takeKeyboard() }

    Rectangle {
        anchors { fill: parent; margins: 4 }
        color: Qt.rgba(0, 0, 0, 0.3)
        MouseArea { anchors.fill: parent; acceptedButtons: Qt.AllButtons; hoverEnabled: true; onWheel: wheel => wheel.accepted = true }
    }
    CardSurface {
        anchors { horizontalCenter: parent.horizontalCenter; top: parent.top; topMargin: 24 }
        width: Math.min(380, parent.width - 40)
        height: column.height

        Column {
            id: column
            x: 20
            width: parent.width - 40
            topPadding: 18
            bottomPadding: 16
            spacing: 8
            Words { width: parent.width; text: card.question?.title ?? ""; font { pixelSize: 14; weight: Font.DemiBold } wrapMode: Text.Wrap }
            ScrollArea {
                width: parent.width
                height: Math.min(implicitHeight, card.height - 160)
                Words { width: parent.width; text: card.question?.words ?? ""; font.pixelSize: 12; color: Theme.secondary; wrapMode: Text.Wrap }
            }
            FocusScope {
                id: buttons
                anchors.right: parent.right
                width: row.width
                height: row.height
                onActiveFocusChanged: if (card.question) card.lender = activeFocus ? card.page : null
                KeyAnswer { key: Qt.Key_Escape; enabled: buttons.activeFocus; onPressed: card.answered(false) }
                Row {
                    id: row
                    topPadding: 8
                    spacing: 8
                    PushButton {
                        id: refuse
                        visible: card.question?.hasChoice ?? false
                        text: "Cancel"
                        isLarge: true
                        onClicked: card.answered(false)
                    }
                    PushButton { id: agree; text: "OK"; isLarge: true; isProminent: true; onClicked: card.answered(true) }
                }
            }
        }
    }
}
