import QtQuick
import Pellar.Kit
import Pellar.Shared
import Pellar.Themes

// A human in a sidebar's list.
SidebarRecordRow {
    id: row

    required property var person

    text: person.name
    detail: person.role || "@" + person.handle
    picture: PersonPicture { person: row.person; side: 30 }
    end: Rectangle {
        visible: row.person.isYou
        width: visible ? you.implicitWidth + 14 : 0
        height: 18
        radius: 9
        color: row.isChosen ? Qt.alpha(Theme.inkOnChosen, 0.18) : Theme.primary(0.08)
        Words {
            id: you
            anchors.centerIn: parent
            text: "You"
            font { pixelSize: 10; weight: Font.DemiBold }
            color: row.isChosen ? Theme.inkOnChosen : Theme.secondary
        }
    }
}
