import QtQuick
import Pellar.Kit
import Pellar.Themes

// What a page says or asks. It lies over that page alone: everything else in the window can be used meanwhile. It has the keyboard only if the
// page had it, which gets it back.
Item {
    id: card

    property var question // a PageQuestion, or undefined
    property Item page // that asks
    property Item lender // the page that gets the keyboard back from the card

    signal answered(bool agrees)

    function passKeyboard() {
        if (!question)
            lender?.forceActiveFocus()
        else if (page.activeFocus)
            agree.forceActiveFocus(Qt.TabFocusReason)
    }

    onQuestionChanged: Qt.callLater(passKeyboard)
    visible: question !== undefined
    Accessible.role: Accessible.Dialog
    Accessible.name: question?.title ?? ""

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
                    PushButton { visible: card.question?.hasChoice ?? false; text: "Cancel"; isLarge: true; onClicked: card.answered(false) }
                    PushButton { id: agree; text: "OK"; isLarge: true; isProminent: true; onClicked: card.answered(true) }
                }
            }
        }
    }
}
