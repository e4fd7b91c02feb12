import QtQuick
import Pellar.Kit
import Pellar.Themes

// The top of a list in a sidebar: which kind is listed, in which order, and a field that finds rows by their words. The owner keeps
// all three, and lists:
//   SidebarListBar { kinds: […]; kind: list.kind; onChoseKind: kind => …; isAscending: …; onChoseOrder: isAscending => …
//       wanted: list.wanted; onWants: words => list.wanted = words; prompt: "Find an agent"; adds: "Add Agent"; onAdd: … }
Item {
    id: bar

    property var kinds: ["All"]
    property var title: kind => String(kind)
    property var kind: kinds[0]
    property bool isAscending: true
    property string wanted
    property string prompt
    property string adds // without it there is nothing to add
    property bool isFinding

    signal choseKind(var kind)
    signal choseOrder(bool isAscending)
    signal wants(string words)
    signal add()

    width: parent ? parent.width : implicitWidth
    implicitHeight: 44
    clip: true

    function back() {
        isFinding = false
        wants("")
    }

    Row {
        id: choosing
        readonly property real way: bar.isFinding ? 1 : 0
        x: 10 - (Motion.isReduced ? 0 : way * bar.width)
        y: 10
        width: bar.width - 20
        spacing: 6
        opacity: 1 - way
        visible: opacity > 0
        enabled: !bar.isFinding
        Behavior on x { Spring { response: Motion.content } }
        Behavior on opacity { Spring { response: Motion.content } }

        Chooser {
            width: parent.width - order.width - find.width - (plus.visible ? plus.width + 18 : 12)
            name: "Kind"
            options: bar.kinds
            title: bar.title
            chosen: bar.kind
            onChose: kind => bar.choseKind(kind)
        }
        Chooser {
            id: order
            name: "Order"
            options: [true, false]
            title: isAscending => isAscending ? "A-Z" : "Z-A"
            chosen: bar.isAscending
            listWidth: 110
            isCompact: true
            onChose: isAscending => bar.choseOrder(isAscending)
        }
        SquareButton {
            id: find
            symbol: "magnifyingglass"
            help: bar.prompt
            onClicked: {
                bar.isFinding = true
                field.forceActiveFocus()
            }
        }
        SquareButton {
            id: plus
            visible: bar.adds !== ""
            symbol: "plus"
            isGreen: true
            help: bar.adds
            onClicked: bar.add()
        }
    }
    Row {
        readonly property real way: bar.isFinding ? 0 : 1
        x: 10 + (Motion.isReduced ? 0 : way * bar.width)
        y: 10
        width: bar.width - 20
        spacing: 6
        opacity: 1 - way
        visible: opacity > 0 || bar.isFinding
        enabled: bar.isFinding
        Behavior on x { Spring { response: Motion.content } }
        Behavior on opacity { Spring { response: Motion.content } }

        SquareButton { id: backwards; symbol: "chevron.left"; help: "Back"; onClicked: bar.back() }
        Box {
            width: parent.width - backwards.width - 6
            height: 28
            radius: 7
            fill: Theme.primary(0.05)
            line: Theme.primary(0.12)

            Symbol {
                id: glass
                x: 9
                anchors.verticalCenter: parent.verticalCenter
                name: "magnifyingglass"
                size: 11
                weight: Font.Medium
                color: Theme.tertiary
            }
            Field {
                id: field
                anchors { left: glass.right; leftMargin: 6; right: clear.visible ? clear.left : parent.right; rightMargin: clear.visible ? 0 : 9; verticalCenter: parent.verticalCenter }
                isPlain: true
                placeholderText: bar.prompt
                text: bar.wanted
                onTextEdited: bar.wants(text)
                KeyAnswer { key: Qt.Key_Escape; enabled: field.activeFocus; onPressed: bar.back() }
            }
            Press {
                id: clear
                anchors { right: parent.right; rightMargin: 4; verticalCenter: parent.verticalCenter }
                visible: opacity > 0
                opacity: bar.wanted === "" ? 0 : 1
                help: "Clear"
                Accessible.name: "Clear what's typed"
                onClicked: {
                    bar.wants("")
                    field.forceActiveFocus()
                }
                Behavior on opacity { Fade { response: Motion.small } }
                contentItem: Item {
                    implicitWidth: 18
                    implicitHeight: 28
                    Symbol { anchors.centerIn: parent; name: "xmark.circle.fill"; size: 12; color: Theme.tertiary }
                }
            }
        }
    }
}
