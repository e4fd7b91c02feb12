import QtQuick
import Pellar.Kit
import Pellar.Settings
import Pellar.Themes

// Ends the program, after a question.
Press {
    id: button

    help: "Quit App"
    corner: 12
    ring: "white"
    containmentMask: rim
    onClicked: sure.open()

    RunningProgram { id: program }
    Question {
        id: sure
        title: "Quit Pellar?"
        words: "Pellar leaves the " + Wording.menuBar + " and all of its windows close. Chats that are being answered are stopped."
        action: "Quit"
        isDestructive: true
        onAgreed: program.quit()
    }
    contentItem: Item {
        implicitWidth: 24
        implicitHeight: 24
        Symbol { anchors { centerIn: parent; verticalCenterOffset: -1 } name: "power"; size: 11; weight: Font.Bold; color: "white" }
    }
    background: Plate {
        id: rim
        function contains(point: point): bool {
            return Math.hypot(point.x - width / 2, point.y - height / 2) <= width / 2
        }
        radius: 12
        fill: Theme.ramp(Qt.rgba(0.93, 0.3, 0.27, 1), Qt.rgba(0.55, 0.07, 0.1, 1))
        line: Qt.rgba(1, 1, 1, button.isUnderPointer ? 0.35 : 0.15)
        brightness: button.isUnderPointer ? 0.06 : 0
        Behavior on brightness { Fade { response: Motion.small } }
    }
}
