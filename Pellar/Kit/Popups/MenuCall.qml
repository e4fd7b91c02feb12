import QtQuick

// Tells when the user wants the menu of what it lies in, by a right click, the Menu key or Shift+F10:
//   Press { id: row; MenuCall { onCalled: (x, y) => menu.popup(row, x, y) } }
MouseArea {
    id: area

    signal called(real x, real y)

    anchors.fill: parent
    z: 1
    acceptedButtons: Qt.RightButton
    onClicked: mouse => called(mouse.x, mouse.y)

    Connections {
        target: area.parent?.Keys ?? null
        function onPressed(event) {
            if (event.key !== Qt.Key_Menu && !(event.key === Qt.Key_F10 && event.modifiers & Qt.ShiftModifier))
                return
            event.accepted = true
            area.called(40, area.height)
        }
    }
}
