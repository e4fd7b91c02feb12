import QtQuick
import QtQuick.Templates as T
import Pellar.Kit

// Lets what is put into it scroll up and down when it is too tall.
Flickable {
    id: area

    default property alias content: content.data

    contentWidth: width
    contentHeight: content.height
    implicitHeight: content.height
    clip: true
    boundsBehavior: Flickable.StopAtBounds
    T.ScrollBar.vertical: ScrollBar { }
    Keys.onPressed: event => event.accepted = PageKeys.turn(event, area)

    FingerDrag { }
    FocusSight { view: area }

    Item { id: content; width: area.width; height: childrenRect.height }
}
