import QtQuick
import Pellar.Kit
import Pellar.Manager
import Pellar.Themes

// The rail with the sections, and the sidebar of the chosen one. Both are one surface, from which the chosen button stands out as a tab.
Item {
    id: navigation

    required property ManagerPlace place
    property int pointedAt: -1

    width: rail.width + 260

    RailJoin {
        anchors.fill: parent
        selected: navigation.place.section
        Behavior on selected { Spring { response: Motion.selection } }
        fill: Theme.glass
        line: Theme.rimLine
        shadow: Qt.rgba(0, 0, 0, Theme.isLight ? 0.08 : 0.3)
        shadowRadius: 10
        shadowY: 4
    }
    Item {
        id: rail
        width: 52
        height: parent.height

        Artwork { x: 9; y: 10.5; width: 26; height: 26; name: "Shared/Pellar"; fits: true; opacity: 0.9 }
        Column {
            y: 57
            spacing: 8
            Repeater {
                model: navigation.place.sections
                delegate: ManagerRailButton {
                    required property var modelData
                    required property int index
                    text: modelData.name
                    symbol: modelData.symbol
                    isChosen: index === navigation.place.section
                    onClicked: navigation.place.chooseSection(modelData.id)
                    readonly property bool isNamed: hovered || visualFocus
                    onIsNamedChanged: {
                        if (isNamed)
                            navigation.pointedAt = index
                        else if (navigation.pointedAt === index)
                            navigation.pointedAt = -1
                    }
                }
            }
        }
    }
    ManagerSidebar { anchors { left: rail.right; right: parent.right; top: parent.top; bottom: parent.bottom } place: navigation.place }
    Rectangle {
        x: 58
        y: 67 + 52 * navigation.pointedAt
        visible: navigation.pointedAt >= 0
        width: name.implicitWidth + 16
        height: 24
        radius: 12
        color: Theme.isLight ? Qt.rgba(1, 1, 1, 0.94) : Qt.rgba(0.16, 0.16, 0.17, 0.94)
        border.color: Theme.primary(0.14)
        Words {
            id: name
            anchors.centerIn: parent
            text: navigation.place.sections[navigation.pointedAt]?.name ?? ""
            font { pixelSize: 11; weight: Font.Medium }
            Accessible.ignored: true
        }
    }
}
