import QtQuick
import Pellar.Themes

// A few options side by side in a pill, each a symbol. The owner keeps the choice:
//   PillSwitch { name: "Layout"; options: ["grid", "list"]; symbol: option => …; title: option => …; chosen: …; onChose: option => … }
Item {
    id: pill

    property var options: []
    property var symbol
    property var title
    property var chosen
    property string name
    readonly property int at: options.findIndex(option => option == chosen)

    signal chose(var option)

    implicitWidth: row.width + 6
    implicitHeight: 28
    Accessible.role: Accessible.Grouping
    Accessible.name: name

    Box { anchors.fill: parent; radius: 14; fill: Qt.alpha(Theme.ink, 0.05); line: Qt.alpha(Theme.ink, 0.12) }
    Rectangle {
        x: 3 + Math.max(pill.at, 0) * 32
        y: 3
        width: 30
        height: 22
        radius: 11
        visible: pill.at >= 0
        color: Qt.alpha(Theme.ink, 0.16)
        Behavior on x { Spring { response: Motion.selection } }
    }
    Row {
        id: row
        x: 3
        y: 3
        spacing: 2
        Repeater {
            model: pill.options
            delegate: Press {
                id: segment
                required property var modelData
                corner: 11
                help: pill.title(modelData)
                isChosen: modelData == pill.chosen
                spokenRole: Accessible.RadioButton
                onClicked: pill.chose(modelData)
                contentItem: Item {
                    implicitWidth: 30
                    implicitHeight: 22
                    Symbol {
                        anchors.centerIn: parent
                        name: pill.symbol(segment.modelData)
                        size: 11.5
                        weight: Font.Medium
                        color: Qt.alpha(Theme.ink, segment.isChosen ? 0.95 : segment.isUnderPointer ? 0.8 : 0.55)
                        Behavior on color { Fade { response: Motion.small } }
                    }
                }
            }
        }
    }
}
