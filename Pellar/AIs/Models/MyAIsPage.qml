import QtQuick
import Pellar.AIs
import Pellar.Kit
import Pellar.Themes

// The models that the user added, by kind.
Item {
    id: page

    required property ModelsDesk desk

    signal wantsMore()

    Question {
        id: sure
        property var model
        title: model ? "Remove " + model.name + "?" : ""
        action: "Remove"
        isDestructive: true
        onAgreed: page.desk.remove(model)
    }
    Notice {
        anchors.fill: parent
        visible: page.desk.parts.length === 0
        symbol: "memorychip"
        title: "No AI Models"
        words: page.desk.shelf.trouble || "Models that you add from a provider are listed here."
        PanelTextButton { text: "Remote AIs"; onClicked: page.wantsMore() }
    }
    ScrollArea {
        anchors.fill: parent
        visible: page.desk.parts.length > 0
        Column {
            x: 16
            width: parent.width - 32
            topPadding: 14
            bottomPadding: 14
            spacing: 10
            Trouble { text: page.desk.edit === undefined ? page.desk.trouble : ""; color: Theme.red }
            Repeater {
                model: page.desk.parts
                delegate: SidebarSection {
                    id: part
                    required property var modelData
                    title: modelData.title
                    closed: page.desk.closed
                    onFolded: page.desk.fold(title)
                    RowColumn {
                        spacing: 6
                        Repeater {
                            model: part.modelData.rows
                            delegate: AddedModelRow {
                                required property var row
                                added: row
                                onWantsDefault: page.desk.makeDefault(row.model)
                                onWantsChange: page.desk.change(row.model)
                                onWantsRemoval: {
                                    const warning = page.desk.warning(row.model)
                                    if (warning === "")
                                        return page.desk.remove(row.model)
                                    sure.model = row.model
                                    sure.words = warning
                                    sure.open()
                                }
                            }
                        }
                    }
                }
            }
            SidebarSection {
                visible: page.desk.assignments.length > 0
                title: "Assignments"
                closed: page.desk.closed
                onFolded: page.desk.fold(title)
                Column {
                    spacing: 4
                    Repeater {
                        model: page.desk.assignments
                        delegate: Words {
                            required property string modelData
                            width: parent.width
                            leftPadding: 10
                            rightPadding: 10
                            text: modelData
                            font.pixelSize: 12
                            color: Theme.secondary
                        }
                    }
                }
            }
        }
    }
}
