import QtQuick
import Pellar.Home
import Pellar.Themes

// All that is drawn by hand: the mascot, and the pictures of the ready starts in both of their sizes.
Item {
    id: page

    readonly property var starts: ["deep-research", "images", "video", "music", "websites", "web-apps", "motion", "presentations", "films",
        "graphic-novels", "games", "books"]

    width: 1400
    height: 680

    ThemeBackground { anchors.fill: parent }
    Column {
        x: 20
        y: 20
        spacing: 20
        Row {
            spacing: 40
            Repeater {
                model: [360, 180, 60]
                Artwork {
                    required property int modelData
                    width: modelData
                    height: modelData * 2 / 3
                    fits: true
                    name: "Shared/Mascot"
                    theme: Surroundings.theme
                }
            }
        }
        Grid {
            columns: 6
            spacing: 14
            Repeater {
                model: page.starts
                CapabilityPicture { required property string modelData; width: 213; height: 142; radius: 12; capability: modelData }
            }
        }
        Row {
            spacing: 14
            Repeater {
                model: page.starts
                CapabilityPicture { required property string modelData; width: 70; height: 46; radius: 7; capability: modelData }
            }
        }
    }
}
