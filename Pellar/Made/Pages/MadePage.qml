import QtQuick
import Pellar.Kit
import Pellar.Made
import Pellar.Themes

// The page of a made thing in the place of the chat that made it. Another thing needs another page.
Item {
    id: page

    required property MadeShown shown
    required property var artifact // an Artifact, as the chat knew it
    readonly property var current: (shown.artifacts.items, shown.artifacts.item(artifact.id)) ?? artifact

    Component.onCompleted: {
        shown.artifacts.refresh()
        if (artifact.creation)
            shown.sites.refresh()
    }

    ThemeBackground { anchors.fill: parent; isBehindChat: true }
    PanelIconButton {
        id: back
        x: 12
        y: Math.round((rule.y - height) / 2)
        symbol: "chevron.left"
        help: "Back to the chat"
        onClicked: page.shown.close()
        KeyAnswer { key: Qt.Key_Escape; onPressed: back.clicked() }
    }
    Words {
        anchors { left: back.right; leftMargin: 8; right: parent.right; rightMargin: 25; verticalCenter: back.verticalCenter }
        text: page.current.title
        elide: Text.ElideMiddle
        font { pixelSize: 14; weight: Font.DemiBold }
    }
    Rectangle { id: rule; y: 43; width: parent.width; height: 1; color: Theme.primary(0.14) }
    ArtifactPage {
        anchors { top: rule.bottom; bottom: parent.bottom; left: parent.left; right: parent.right }
        artifact: page.current
        artifacts: page.shown.artifacts
        sites: page.shown.sites
        isInChat: true
        isStacked: width < 640
    }
}
