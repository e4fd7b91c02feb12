import QtQuick
import Pellar.Chat
import Pellar.Themes

// Says at the foot of a chat that its agent is at work. A little figure walks over the note and uncovers it.
Item {
    id: box

    enum Stage { Away, Working, Done }

    property int stage: WorkingBox.Away
    property string note // what the agent is doing; without one, it says only that it works
    property bool isDone // also while it leaves

    width: Math.min(parent.width, 300)
    height: 39
    clip: true
    Accessible.role: Accessible.StaticText
    Accessible.name: isDone ? "Done" : "Working"
    Accessible.ignored: stage === WorkingBox.Away

    onStageChanged: if (stage !== WorkingBox.Away) isDone = stage === WorkingBox.Done

    Item {
        id: shown
        readonly property bool isAway: box.stage === WorkingBox.Away
        width: parent.width
        height: 30
        y: isAway && !Motion.isReduced ? 39 : 0
        opacity: isAway ? 0 : 1
        visible: opacity > 0
        Behavior on y { Spring { response: Motion.content } }
        Behavior on opacity { Fade { response: Motion.isReduced ? Motion.small : Motion.content } }

        Rectangle { anchors.fill: parent; radius: 10; color: Qt.alpha(Theme.bar.top, 0.9) }
        Plate {
            readonly property real strength: Theme.isLight ? 0.26 : 0.34
            anchors.fill: parent
            radius: 10
            fill: Theme.ramp(Qt.alpha(Theme.accent, strength), Qt.alpha(Theme.accent, strength / 4))
            isDiagonal: true
            line: Qt.alpha(Theme.accent, 0.5)
        }
        Plate {
            anchors.fill: parent
            radius: 10
            fill: Theme.ramp("#45CC73", "#17944D")
            line: Qt.rgba(1, 1, 1, 0.22)
            opacity: box.isDone ? 1 : 0
            Behavior on opacity { Fade { response: Motion.content } }
        }
        Item {
            readonly property color ink: Theme.inkOn("#2EB060")
            anchors.fill: parent
            opacity: box.isDone ? 1 : 0
            Behavior on opacity { Fade { response: Motion.content } }
            Symbol { id: check; x: 14; anchors.verticalCenter: parent.verticalCenter; name: "checkmark"; size: 11; weight: Font.Bold; color: parent.ink }
            Words {
                anchors { left: check.right; leftMargin: 6; verticalCenter: parent.verticalCenter }
                text: "Done"
                font { pixelSize: 12; weight: Font.DemiBold }
                color: parent.ink
            }
            WorkingFigure { x: parent.width - width - 7; anchors.verticalCenter: parent.verticalCenter }
        }
        Loader {
            anchors.fill: parent
            active: shown.visible && opacity > 0 // it never stands still, seen or not
            opacity: box.isDone ? 0 : 1
            Behavior on opacity { Fade { response: Motion.content } }
            sourceComponent: WorkingRow { note: box.note }
        }
    }
}
