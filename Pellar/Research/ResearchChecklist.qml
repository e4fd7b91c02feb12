import QtQuick
import Pellar.Kit
import Pellar.Research
import Pellar.Themes

// The steps of the chosen run, and how far it is.
SidebarSurface {
    id: panel

    required property ResearchDesk desk
    readonly property bool hasBegun: desk.chosen !== ""

    Item {
        id: bar
        x: 16
        width: parent.width - 32
        height: 43
        Symbol { id: mark; anchors.verticalCenter: parent.verticalCenter; name: "checklist"; size: 14; weight: Font.DemiBold }
        Words { anchors { left: mark.right; leftMargin: 6; verticalCenter: parent.verticalCenter } text: "Progress"; font { pixelSize: 14; weight: Font.DemiBold } }
        Words {
            anchors { right: parent.right; verticalCenter: parent.verticalCenter }
            visible: panel.hasBegun
            text: panel.desk.stepsDone + " of " + steps.count
            font.pixelSize: 12
            color: Theme.secondary
        }
    }
    Rectangle { id: line; anchors.top: bar.bottom; width: parent.width; height: 1; color: Theme.primary(0.14) }
    ScrollArea {
        anchors { top: line.bottom; bottom: parent.bottom; left: parent.left; right: parent.right }
        Column {
            x: 16
            width: parent.width - 32
            topPadding: 16
            bottomPadding: 16
            spacing: 16
            Words {
                width: parent.width
                visible: !panel.hasBegun
                text: "What happens once you start, in order. This list follows the work as it goes."
                font.pixelSize: 12
                color: Theme.secondary
                wrapMode: Text.Wrap
            }
            Repeater {
                id: steps
                model: panel.desk.steps
                delegate: ResearchStepRow {
                    required property var row
                    width: parent.width
                    step: row
                    isAtWork: step.isCurrent && panel.desk.isAtWork
                    isAsking: step.isCurrent && panel.desk.isAsking
                }
            }
        }
    }
}
