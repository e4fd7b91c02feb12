import QtQuick
import Pellar.Kit
import Pellar.Themes

// One tab of a profile's strip: the profile, its main chat, or a thread, which can be closed.
Press {
    id: tab

    required property string symbol
    property bool canClose

    readonly property bool isClosing: cross.activeFocus // the keyboard is on its cross

    signal closed()

    function takeKeyboard() { (canClose ? cross : tab).forceActiveFocus(Qt.TabFocusReason) }

    implicitHeight: 36
    corner: 10
    spokenRole: Accessible.PageTab
    help: text

    contentItem: Item {
        implicitWidth: 13 + mark.implicitWidth + 7 + (tab.canClose ? Math.min(title.implicitWidth, 170) + 33 : title.implicitWidth + 13)
        Symbol {
            id: mark
            x: 13
            anchors.verticalCenter: parent.verticalCenter
            name: tab.symbol
            size: 12
            weight: Font.Medium
            color: title.color
        }
        Words {
            id: title
            anchors { left: mark.right; leftMargin: 7; right: parent.right; rightMargin: cross.visible ? 33 : 13; verticalCenter: parent.verticalCenter }
            text: tab.text
            font { pixelSize: 13; weight: tab.isChosen ? Font.DemiBold : Font.Normal }
            color: Theme.primary(tab.isChosen ? 0.95 : 0.6)
        }
    }
    background: Plate {
        radius: 10
        flatEdges: Qt.BottomEdge
        fill: Theme.primary(0.05)
        opacity: tab.isUnderPointer && !tab.isChosen ? 1 : 0
        Behavior on opacity { Fade { response: Motion.small } }
    }

    Press {
        id: cross
        anchors { right: parent.right; rightMargin: 8; verticalCenter: parent.verticalCenter }
        visible: tab.canClose && (tab.isChosen || tab.hovered || hovered || tab.activeFocus || activeFocus) // elsewhere the name needs the room
        corner: 10
        help: "Close this chat's tab"
        Accessible.name: "Close " + tab.text
        onClicked: tab.closed()
        contentItem: Item {
            implicitWidth: 20
            implicitHeight: 20
            Symbol {
                anchors.centerIn: parent
                name: "xmark.circle.fill"
                size: 12
                color: Theme.primary(cross.isUnderPointer ? 0.95 : tab.isChosen ? 0.6 : 0.4)
                scale: cross.isUnderPointer ? 1.15 : 1
                Behavior on color { Fade { response: Motion.small } }
                Behavior on scale { Spring { response: Motion.small } }
            }
        }
    }
}
