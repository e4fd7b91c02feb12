import QtQuick
import Pellar.Kit
import Pellar.Themes

// A file that goes with the message.
Rectangle {
    id: chip

    required property string file

    signal removed()

    implicitWidth: row.width + 18
    implicitHeight: 26
    radius: 13
    color: Theme.primary(0.09)

    Row {
        id: row
        x: 9
        height: parent.height
        spacing: 6
        FileSymbol {
            anchors.verticalCenter: parent.verticalCenter
            file: chip.file
            size: 12
            color: Theme.accentInk
        }
        Words {
            anchors.verticalCenter: parent.verticalCenter
            text: chip.file.slice(chip.file.lastIndexOf("/") + 1)
            font.pixelSize: 12
        }
        Press {
            anchors.verticalCenter: parent.verticalCenter
            help: "Don't attach this"
            contentItem: Symbol { name: "xmark.circle.fill"; size: 12; color: Theme.secondary }
            onClicked: chip.removed()
        }
    }
}
