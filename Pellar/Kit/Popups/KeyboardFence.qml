import QtQuick

// While it is on, the keyboard doesn't stay with what a panel covers, whoever takes it there.
//   KeyboardFence { isOn: panel.isOpen; covered: page; panel: panel; onStrayed: panel.forceActiveFocus() }
Item {
    id: fence

    property bool isOn
    property Item covered
    property Item panel // may lie in what it covers
    readonly property Item focused: Window.activeFocusItem

    signal strayed()

    onFocusedChanged: Qt.callLater(look)

    function look() {
        let item = isOn ? focused : null
        while (item && item !== panel && item !== covered)
            item = item.parent
        if (item && item === covered)
            strayed()
    }
}
