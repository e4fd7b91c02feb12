import QtQuick
import Pellar.Kit
import Pellar.Themes
import Pellar.Window

// The date and the time of day.
SidebarSurface {
    id: bar

    implicitHeight: 30
    radius: 9
    Accessible.role: Accessible.StaticText
    Accessible.name: clock.date + ", " + clock.time

    Clock { id: clock; isShown: bar.visible && bar.Window.visibility !== Window.Hidden }
    Words {
        x: 12
        width: time.x - x - 10
        visible: width > 40
        anchors.verticalCenter: parent.verticalCenter
        text: clock.date
        font.weight: Font.Medium
        color: Theme.secondary
    }
    Words {
        id: time
        anchors { right: parent.right; rightMargin: 12; verticalCenter: parent.verticalCenter }
        text: clock.time
        font.weight: Font.Medium
    }
}
