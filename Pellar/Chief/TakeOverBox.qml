import QtQuick
import Pellar.Chief
import Pellar.Inbox
import Pellar.Kit
import Pellar.Themes

// Hands the questions of a workspace's agents over to the Chief of Staff, and tells what it has decided.
Box {
    id: box

    required property ChiefReport report
    required property InboxArchive archive
    required property bool canJudge // the Chief of Staff has a model
    readonly property bool isOn: report.hasTakenOver

    signal wantsArchive()

    component Count: Row {
        id: counted
        property int count
        property string what
        property string symbol
        property color tint
        spacing: 5
        Symbol {
            anchors.verticalCenter: parent.verticalCenter
            name: counted.symbol
            size: 11
            color: counted.count > 0 ? counted.tint : Theme.tertiary
        }
        Words {
            text: counted.count + " " + counted.what
            font { pixelSize: 12; weight: Font.Medium }
            color: counted.count > 0 ? Theme.ink : Theme.secondary
        }
    }

    implicitHeight: all.height + 28
    radius: 12
    fill: isOn ? Qt.alpha(Theme.accent, Theme.isLight ? 0.1 : 0.16) : Theme.primary(0.045)
    line: isOn ? Qt.alpha(Theme.accent, 0.45) : Theme.primary(0.09)

    Column {
        id: all
        x: 14
        y: 14
        width: parent.width - 28
        spacing: 10

        Item {
            width: parent.width
            height: Math.max(words.height, control.height)
            Symbol {
                width: 26
                y: 1
                name: box.isOn ? "person.badge.shield.checkmark.fill" : "person.badge.shield.checkmark"
                size: 18
                weight: Font.Medium
                color: box.isOn ? Theme.accentInk : Theme.secondary
            }
            Column {
                id: words
                x: 38
                width: control.x - 8 - x
                spacing: 3
                Words { text: "Take Over"; font { pixelSize: 14; weight: Font.DemiBold } }
                Words {
                    width: parent.width
                    text: box.isOn
                        ? "Pellar is answering what your agents stop to ask, as you would. What's yours alone to allow still waits for you in the Inbox."
                        : "Let Pellar answer what your agents stop to ask before doing something, as you would, so their work goes on while you're busy."
                    font.pixelSize: 12
                    color: Theme.secondary
                    wrapMode: Text.Wrap
                }
            }
            Toggle {
                id: control
                anchors.right: parent.right
                Accessible.name: "Take Over"
                enabled: box.canJudge || box.isOn // what was handed over can always be taken back
                checked: box.isOn
                onToggled: box.report.setTakenOver(checked)
            }
        }
        Item {
            width: parent.width
            height: warning.height
            visible: !box.canJudge
            Symbol { id: sign; y: 2; name: "exclamationmark.triangle"; size: 11; color: Theme.amber }
            Words {
                id: warning
                x: sign.width + 6
                width: parent.width - x
                text: "Pellar is on the placeholder, which isn't a model and can't judge anything: everything is left to you. Choose Pellar's AI above."
                font.pixelSize: 11
                color: Theme.amber
                wrapMode: Text.Wrap
            }
        }
        Rectangle { width: parent.width; height: 1; color: Theme.primary(0.14) }
        Item {
            width: parent.width
            height: see.height
            Row {
                anchors.verticalCenter: parent.verticalCenter
                spacing: 14
                Words {
                    anchors.verticalCenter: parent.verticalCenter
                    text: "DECIDED FOR YOU THIS WEEK"
                    font { pixelSize: 9; weight: Font.DemiBold; letterSpacing: 0.6 }
                    color: Theme.tertiary
                }
                Count { count: box.archive.allowed; what: "allowed"; symbol: "checkmark.circle.fill"; tint: Qt.rgba(0.2, 0.74, 0.42, 1) }
                Count { count: box.archive.refused; what: "refused"; symbol: "xmark.circle.fill"; tint: Qt.alpha(Theme.red, 0.85) }
                Count { count: box.report.left; what: "left to you"; symbol: "arrow.uturn.left.circle.fill"; tint: Theme.amber }
            }
            PanelTextButton {
                id: see
                anchors.right: parent.right
                text: "See Them"
                help: "Shows what was decided, in the Inbox's archive"
                onClicked: box.wantsArchive()
            }
        }
    }
}
