import QtQuick
import Pellar.Chief
import Pellar.Kit
import Pellar.Settings
import Pellar.Themes

// How the workspace on screen looks, and what the face of the Chief of Staff does by itself.
Column {
    id: page

    spacing: 18

    AppearanceChoices { id: choices }

    Column {
        width: parent.width
        spacing: 10
        Repeater {
            model: [false, true]
            delegate: Column {
                id: group
                required property bool modelData
                width: parent.width
                spacing: 6
                Heading { text: group.modelData ? "Light" : "Dark" }
                FocusScope {
                    id: swatches
                    readonly property Item contentItem: grid
                    readonly property real cellWidth: Math.floor(width / grid.columns)
                    width: parent.width
                    height: grid.height
                    Grid {
                        id: grid
                        width: parent.width
                        columns: Math.max(1, Math.floor((width + spacing) / (92 + spacing)))
                        spacing: 8
                        Repeater {
                            model: choices.themes(group.modelData)
                            delegate: ThemeSwatch {
                                required property var modelData
                                width: (grid.width - grid.spacing * (grid.columns - 1)) / grid.columns
                                theme: modelData
                                isChosen: theme.name === Theme.values.name
                                onClicked: ThemeChoice.name = theme.name
                            }
                        }
                    }
                    RowStop { view: swatches }
                }
            }
        }
        SettingNote {
            text: "A theme makes Pellar dark or light, whatever the " + Wording.machine + " is set to. Each workspace has its own."
        }
    }
    BackdropSettings { width: parent.width; tints: choices.tints }
    Column {
        width: parent.width
        spacing: 10
        Heading { text: "Pellar's Face" }
        Repeater {
            model: [
                { behavior: FaceBehavior.Lively, title: "Looks about now and then",
                    detail: "For a minute in every six its eyes wander, and it grins, gasps or hums." },
                { behavior: FaceBehavior.Sleepy, title: "Gets sleepy",
                    detail: "Its eyes droop after ten minutes with nothing done and no agent at work, and close after twenty." },
                { behavior: FaceBehavior.Reactions, title: "Reacts to what happens",
                    detail: "A grin when a reply is finished, a gasp when a question is waiting, a frown when something goes wrong." }
            ]
            delegate: Column {
                id: row
                required property var modelData
                width: parent.width
                spacing: 1
                Toggle {
                    text: row.modelData.title
                    checked: choices.face.off, choices.face.isOn(row.modelData.behavior)
                    onToggled: choices.face.turn(row.modelData.behavior, checked)
                }
                SettingNote { leftPadding: 42; text: row.modelData.detail; Accessible.ignored: true }
            }
        }
        SettingNote { text: "The face on the toolbar's Pellar button always blinks. With all of these off, that's all it does." }
    }

    component Heading: Words { font { pixelSize: Theme.caption; weight: Font.DemiBold } color: Theme.secondary }
}
