import QtQuick
import Pellar.Kit
import Pellar.Made
import Pellar.Shared
import Pellar.Themes

// What was made in the workspace, the newest first.
Item {
    id: page

    required property Artifacts artifacts
    required property date now
    property int revision // another value looks whether the files have changed

    signal dismissed()
    signal asked(var summon)

    function refresh() {
        artifacts.refresh()
    }

    ArtifactsShown { id: made; artifacts: page.artifacts }

    FindField {
        id: find
        x: 12
        y: 10
        width: parent.width - 24
        height: 30
        radius: 8
        prompt: "Find a file"
        wanted: made.wanted
        onWants: words => made.wanted = words
        onEscaped: page.dismissed()
    }
    SidebarRows {
        id: list
        anchors { fill: parent; topMargin: 50; leftMargin: 12; rightMargin: 12 }
        model: made.rows
        delegate: ArtifactItemRow { now: page.now; revision: page.revision; onClicked: page.asked(Summons.made(row.id)) }
    }
    SidebarNote {
        anchors { top: list.top; left: list.left; right: list.right }
        visible: list.count === 0 && page.artifacts.isRead
        text: made.wanted === "" ? "Pictures, clips, sound and creations made in this workspace are listed here."
            : "Nothing made has that in its name."
    }
}
