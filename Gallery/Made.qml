import QtQuick
import Pellar.Kit
import Pellar.Made
import Pellar.Themes

// Made things: their cards in a chat, and their tiles and rows elsewhere.
Item {
    width: 1560
    height: 1500

    ThemeBackground { anchors.fill: parent; isBehindChat: true }
    Column {
        x: 20
        y: 20
        width: 700
        spacing: 14
        MadeCard { width: parent.width; made: things.turns[1] }
        MadeCard { width: parent.width; made: things.turns[0] }
        MadeCard { width: parent.width; made: things.turns[3] }
        MadeCard { width: parent.width; made: things.turns[4] }
    }
    Column {
        x: 740
        y: 20
        width: 390
        spacing: 14
        MadeCard { width: parent.width; made: things.turns[2] }
        MadeCard { width: 250; made: things.turns[5] }
        Flow {
            width: parent.width
            spacing: 14
            Repeater { model: things.files; MadeFileTile { required property var modelData; required property int index; width: 120; made: modelData; isChosen: index === 1 } }
        }
    }
    Flow {
        x: 1150
        y: 20
        width: 390
        spacing: 14
        Repeater {
            model: things.artifacts
            ArtifactTile { required property var modelData; required property int index; width: 188; artifact: modelData; site: index === 3 ? things.running : undefined }
        }
    }
    Column {
        x: 740
        y: 1100
        width: 800
        Repeater {
            model: things.artifacts
            ArtifactRow {
                required property var modelData
                required property int index
                width: parent.width
                artifact: modelData
                site: [undefined, undefined, things.starting, things.stopped][index]
            }
        }
    }
}
