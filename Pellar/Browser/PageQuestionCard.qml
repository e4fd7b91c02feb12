import QtQuick
import Pellar.Kit
import Pellar.Themes

// What a page says or asks. It lies over that page alone: everything else in the window can be used meanwhile.
Item {
    id: card

    property var question // a PageQuestion, or undefined

    signal answered(bool agrees)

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
            Row {
                anchors.right: parent.right
                topPadding: 8
                spacing: 8
                PushButton { visible: card.question?.hasChoice ?? false; text: "Cancel"; isLarge: true; onClicked: card.answered(false) }
                PushButton { text: "OK"; isLarge: true; isProminent: true; onClicked: card.answered(true) }
            }
        }
    }
}
