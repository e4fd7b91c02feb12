import QtQuick
import Pellar.AIs
import Pellar.Kit
import Pellar.Themes

// A model that the user added.
Box {
    id: row

    required property var added
    readonly property bool isHosted: added.model.provider === "pellar-cloud" // it comes and goes with the account

    signal wantsDefault()
    signal wantsChange()
    signal wantsRemoval()

    width: parent ? parent.width : 0
    height: 46
    radius: 10
    fill: Theme.primary(0.05)
    line: Theme.primary(0.08)
    Accessible.role: Accessible.Grouping
    Accessible.name: added.model.name
    Accessible.description: [added.detail, added.model.isDefault ? "Default" : "", added.standing].filter(words => words !== "").join(", ")

    ProviderMark {
        id: mark
        x: 12
        anchors.verticalCenter: parent.verticalCenter
        width: 18
        height: 18
        provider: row.added.model.provider
        color: Theme.primary(0.85)
    }
    Column {
        anchors { left: mark.right; leftMargin: 10; right: end.left; rightMargin: 8; verticalCenter: parent.verticalCenter }
        spacing: 1
        Words { width: parent.width; text: row.added.model.name; font.weight: Font.Medium; elide: Text.ElideMiddle }
        Words { width: parent.width; text: row.added.detail; font.pixelSize: Theme.caption; color: Theme.secondary }
    }
    Row {
        id: end
        anchors { right: parent.right; rightMargin: 8; verticalCenter: parent.verticalCenter }
        spacing: 6
        Words {
            anchors.verticalCenter: parent.verticalCenter
            visible: text !== ""
            text: row.added.standing
            font.pixelSize: Theme.caption
            color: row.added.isInTrouble ? Theme.red : Theme.secondary
        }
        Words {
            height: 24
            leftPadding: 4
            rightPadding: 4
            verticalAlignment: Text.AlignVCenter
            visible: row.added.model.isDefault
            text: "Default"
            font { pixelSize: 12; weight: Font.Medium }
            color: Theme.accentInk
        }
        PanelTextButton { visible: !row.added.model.isDefault; text: "Make Default"; help: "Make " + row.added.model.name + " the default"; onClicked: row.wantsDefault() }
        PanelIconButton { visible: !row.isHosted; symbol: "pencil"; help: "Change " + row.added.model.name; onClicked: row.wantsChange() }
        PanelIconButton { visible: !row.isHosted; symbol: "minus.circle"; help: "Remove " + row.added.model.name; onClicked: row.wantsRemoval() }
    }
}
