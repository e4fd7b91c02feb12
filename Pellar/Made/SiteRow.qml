import QtQuick
import Pellar.Kit
import Pellar.Markdown
import Pellar.Themes

// Something that this computer serves, or could.
Box {
    id: row

    required property string title
    required property string detail
    property bool isRunning
    property bool isStarting
    property bool isOther // served for another workspace: it can only be stopped
    property string trouble // why it couldn't be started last

    signal start()
    signal stop()
    signal open()

    width: parent ? parent.width : 0
    height: column.height
    radius: 10
    fill: Theme.primary(0.05)
    line: Theme.primary(0.08)
    Accessible.role: Accessible.Grouping
    Accessible.name: title

    Column {
        id: column
        width: parent.width
        bottomPadding: row.trouble === "" ? 0 : 12
        Item {
            width: parent.width
            height: 46
            Rectangle {
                id: mark
                x: 12
                anchors.verticalCenter: parent.verticalCenter
                width: 8
                height: 8
                radius: 4
                color: row.isRunning ? Qt.rgba(0.2, 0.74, 0.42, 1) : Theme.primary(0.22)
                Accessible.role: Accessible.Indicator
                Accessible.name: row.isRunning ? "Running" : "Not running"
            }
            Column {
                anchors { left: mark.right; leftMargin: 10; right: controls.left; rightMargin: 8; verticalCenter: parent.verticalCenter }
                spacing: 1
                Words { width: parent.width; text: row.title; font.weight: Font.Medium; elide: row.isOther ? Text.ElideMiddle : Text.ElideRight }
                Words { width: parent.width; text: row.detail; font.pixelSize: Theme.caption; color: Theme.secondary }
            }
            Row {
                id: controls
                anchors { right: parent.right; rightMargin: row.isStarting ? 6 : 8; verticalCenter: parent.verticalCenter }
                spacing: 10
                PanelIconButton { // stays while the site starts, for the keyboard
                    id: power
                    symbol: row.isStarting ? "" : row.isRunning ? "stop.fill" : "play.fill"
                    isUnderPointer: hovered && !row.isStarting
                    help: row.isOther ? "Stop it" : (row.isStarting ? "Starting " : row.isRunning ? "Stop " : "Start ") + row.title
                    onClicked: {
                        if (!row.isStarting)
                            row.isRunning ? row.stop() : row.start()
                    }
                    Spinner { anchors.centerIn: parent; visible: row.isStarting; size: 14 }
                }
                PanelIconButton {
                    visible: !row.isStarting
                    symbol: "safari"
                    help: "Open " + (row.isOther ? "it" : row.title) + " in the browser"
                    onClicked: row.open()
                    onVisibleChanged: if (!visible && activeFocus) power.forceActiveFocus(Qt.TabFocusReason)
                }
            }
        }
        ShortText {
            x: 12
            width: parent.width - 24
            visible: row.trouble !== ""
            text: row.trouble
            lines: 4
            showsEnd: true
            font.pixelSize: 11
            color: Qt.alpha(Theme.red, 0.9)
        }
    }
}
