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
        find.forceActiveFocus(Qt.BacktabFocusReason) // from which it came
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
                field.takeKeyboard()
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
        FindField {
            id: field
            width: parent.width - backwards.width - 6
            prompt: bar.prompt
            wanted: bar.wanted
            onWants: words => bar.wants(words)
            onEscaped: bar.back()
        }
    }
}
