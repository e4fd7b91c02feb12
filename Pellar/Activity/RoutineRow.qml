import QtQuick
import QtQuick.Layouts
import Pellar.Activity
import Pellar.Kit
import Pellar.Themes

// A routine: what it is, how it stands, what its run asks, and what can be done with it.
Box {
    id: card

    required property var row // a ShownRoutine
    required property RoutineDesk desk
    readonly property var routine: row.routine

    signal edited()

    implicitHeight: column.height + 14
    radius: 10
    fill: Theme.primary(0.05)
    line: Theme.primary(0.08)
    Accessible.role: Accessible.Grouping
    Accessible.name: routine.name

    component Note: Words {
        x: 30
        width: parent.width - 34
        visible: text !== ""
        font.pixelSize: Theme.caption
        color: Theme.secondary
        wrapMode: Text.Wrap
    }

    Question {
        id: sure
        title: "Delete " + card.routine.name + "?"
        words: "It won't run again, and the record of its runs goes with it. The chats its runs made are kept."
        action: "Delete Routine"
        isDestructive: true
        onAgreed: card.desk.remove(card.routine)
    }
    Column {
        id: column
        x: 12
        y: 7
        width: parent.width - 20
        spacing: 8

        RowLayout {
            width: parent.width
            height: 30
            spacing: 0
            Item {
                implicitWidth: 20
                Symbol {
                    anchors.centerIn: parent
                    visible: !card.row.isRunning
                    name: card.routine.isPaused ? "pause.circle" : "clock.arrow.circlepath"
                    size: 13
                    color: card.routine.isPaused ? Theme.secondary : Theme.accentInk
                }
                Spinner { anchors.centerIn: parent; visible: card.row.isRunning; size: 14 }
            }
            Column {
                Layout.fillWidth: true
                Layout.leftMargin: 10
                Layout.rightMargin: 10
                spacing: 1
                Words { width: parent.width; text: card.routine.name; font.weight: Font.Medium }
                Words { width: parent.width; text: card.row.about; font.pixelSize: Theme.caption; color: Theme.secondary }
            }
            Words {
                Layout.rightMargin: 10
                text: card.row.status
                font { pixelSize: 11; weight: Font.Medium }
                color: card.row.isRunning ? Theme.accentInk : Theme.secondary
            }
            PanelIconButton { symbol: "play.fill"; help: "Run it now"; enabled: !card.row.isRunning; onClicked: card.desk.runNow(card.routine) }
            PanelIconButton {
                symbol: card.routine.isPaused ? "arrow.clockwise" : "pause.fill"
                help: card.routine.isPaused ? "Set it going again" : "Pause it"
                onClicked: card.desk.setPaused(card.routine, !card.routine.isPaused)
            }
            PanelIconButton { symbol: "pencil"; help: "Change the routine"; enabled: !card.row.isRunning; onClicked: card.edited() }
            PanelIconButton { symbol: "trash"; help: "Delete the routine"; enabled: !card.row.isRunning; onClicked: sure.open() }
        }
        Note { text: card.row.warning; color: Theme.amber }
        Note { text: card.row.backupNote }
        Repeater {
            model: card.desk.questions
            delegate: Loader {
                id: place
                required property var row // a PendingApproval
                readonly property real level: card.y + y
                width: column.width
                active: row.run.routine.handle === card.row.handle
                visible: active
                onLevelChanged: if (item) item.moved()
                sourceComponent: RoutineQuestionCard { pending: place.row; onAnswered: (id, answer) => card.desk.answer(id, answer) }
            }
        }
    }
}
