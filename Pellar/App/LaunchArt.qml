import QtQuick
import Pellar.Home
import Pellar.Themes

// The mascot below the program's sign, from which light spreads. It all moves round and round, without a jump.
Item {
    id: art

    property real phase // of one round, from 0 to 1

    function swing(offset: real): real {
        return Math.sin(2 * Math.PI * (phase + offset))
    }

    width: 430
    height: 344
    Accessible.ignored: true

    NumberAnimation on phase { from: 0; to: 1; duration: 2400; loops: Animation.Infinite; running: !Motion.isReduced }

    Repeater {
        model: 3
        Rectangle {
            required property int index
            readonly property real grown: (art.phase + index / 3) % 1
            anchors.centerIn: sign
            width: 80 + 180 * grown
            height: width
            radius: width / 2
            color: Qt.alpha(Theme.accent, border.color.a * 0.12)
            border { width: 1.5; color: Qt.alpha(Theme.accent, 0.5 * Math.min(1, grown * 5) * (1 - grown)) }
        }
    }
    Artwork {
        id: sign
        anchors.horizontalCenter: parent.horizontalCenter
        y: 82 + 3 * art.swing(0)
        width: 76
        height: 76
        name: "Shared/Pellar"
    }
    MascotLight { anchors.horizontalCenter: parent.horizontalCenter; y: 314 - height / 2; width: 160 - 8 * art.swing(0.4); height: 50; theme: Surroundings.theme }
    Artwork {
        anchors.horizontalCenter: parent.horizontalCenter
        y: 170 + 3 * art.swing(0.4)
        width: 130
        height: 143
        rotation: 2 * art.swing(0.15)
        transformOrigin: Item.Bottom
        name: "Shared/Mascot"
        theme: Surroundings.theme
    }
}
