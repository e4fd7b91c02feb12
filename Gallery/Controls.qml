import QtQuick
import Pellar.Themes

Item {
    width: 1190
    height: 740

    ThemeBackground { anchors.fill: parent }
    Plate {
        x: 20; y: 20; width: 280; height: 700
        radius: 14
        fill: Theme.glass
        line: Theme.rimLine
        innerLine: Theme.bevelLine
        shadow: Qt.rgba(0, 0, 0, 0.3)
        shadowRadius: 7
        shadowY: 3
    }
    Column {
        x: 40; y: 40; spacing: 8
        Words { text: "The quick brown fox <b>jumps</b>" }
        Words { text: "Secondary caption"; color: Theme.secondary; font.pixelSize: Theme.caption }
        Words { text: "Tertiary caption of some words"; color: Theme.tertiary; font.pixelSize: Theme.caption }
        Words { text: "let a = 1;"; font.family: Theme.monospaced }
        Repeater {
            model: [Font.Normal, Font.Medium, Font.DemiBold, Font.Bold]
            Row {
                id: row
                required property int modelData
                spacing: 6
                Words { text: "Title 13"; font.weight: row.modelData; anchors.verticalCenter: parent.verticalCenter }
                Repeater {
                    model: ["folder.fill", "gearshape", "xmark", "plus", "chevron.right", "person.2", "key", "trash"]
                    Symbol { required property string modelData; name: modelData; weight: row.modelData; anchors.verticalCenter: parent.verticalCenter }
                }
            }
        }
    }
    Rectangle {
        x: 340; y: 40; width: 200; height: 28; radius: 7; color: Theme.primary(0.05); border.color: Theme.primary(0.12)
    }
    Plate { x: 340; y: 90; width: 260; height: 28; radius: 7; fill: Theme.chosen; shadow: Qt.alpha(Theme.chosen.bottom, 0.4); shadowRadius: 5; shadowY: 2 }
    Plate { x: 340; y: 140; width: 260; height: 28; radius: 7; fill: Theme.primary(0.2) }
}
