import QtQuick
import QtQuick.Templates as T
import Pellar.Kit
import Pellar.Projects
import Pellar.Shared
import Pellar.Staff
import Pellar.Themes

// Puts agents, humans and teams on a project, each with a part if the user names one.
FormPanel {
    id: form

    required property Personnel personnel
    required property ProjectRoster roster
    required property var project
    property var picked: [] // handles, in the order in which they were picked
    property var parts: ({})

    signal done()

    function pick(handle: string) {
        adding.forget()
        picked = picked.includes(handle) ? picked.filter(one => one !== handle) : picked.concat(handle)
    }

    implicitWidth: 560
    title: "Add Members to " + project.name
    symbol: "person.badge.plus"
    action: picked.length < 2 ? "Add Member" : "Add " + picked.length + " Members"
    canAct: picked.length > 0 && !adding.isAwaited
    trouble: adding.trouble
    onAct: roster.addMembers(picked, parts, project.handle, adding)
    Component.onCompleted: search.forceActiveFocus()

    Outcome {
        id: adding
        onCame: form.done()
        onTroubleChanged: if (trouble !== "") form.personnel.refresh() // somebody may have gone
    }
    ProjectCandidates {
        id: candidates
        personnel: form.personnel
        project: form.project
        wanted: search.text
        onHandlesChanged: form.picked = form.picked.filter(handle => handles.includes(handle)) // some joined before one was refused
    }

    Column {
        width: parent.width
        height: 380
        Field { id: search; width: parent.width; placeholderText: "Search agents, humans and teams" }
        Item { width: 1; height: 12 }
        Rectangle { width: parent.width; height: 1; color: Theme.primary(0.14) }
        ListView {
            id: list
            width: parent.width
            height: 380 - search.height - 14 - foot.height
            clip: true
            spacing: 2
            bottomMargin: 6
            boundsBehavior: Flickable.StopAtBounds
            currentIndex: -1
            T.ScrollBar.vertical: ScrollBar { }
            model: candidates.rows
            delegate: CandidateRow {
                required property var row
                required property int index
                readonly property var before: index > 0 ? candidates.rows.data(candidates.rows.index(index - 1, 0), Qt.UserRole) : undefined
                width: list.width
                candidate: row
                startsKind: !before || before.kind !== row.kind
                isPicked: form.picked.includes(row.handle)
                part: form.parts[row.handle] || ""
                onPick: {
                    form.pick(row.handle)
                    Qt.callLater(() => list.positionViewAtIndex(index, ListView.Contain)) // the field for its part, too
                }
                onNamed: part => form.parts = Object.assign({}, form.parts, { [row.handle]: part })
            }
            FingerDrag { }
            RowKeys { view: list }
            Words {
                anchors { left: parent.left; right: parent.right; top: parent.top; margins: 24 }
                visible: list.count === 0
                text: candidates.handles.length > 0 ? "No one has that in their name." : "Everyone in the workspace is on " + form.project.name + " already."
                font.pixelSize: Theme.caption
                color: Theme.secondary
                horizontalAlignment: Text.AlignHCenter
                wrapMode: Text.Wrap
            }
        }
        Rectangle { width: parent.width; height: 1; color: Theme.primary(0.14) }
        Words {
            id: foot
            width: parent.width
            topPadding: 10
            text: form.picked.length === 0 ? "Select who to add. Each can be given a part on the project."
                : form.picked.length + " selected. A project with no lead is led by the first agent added."
            font.pixelSize: Theme.caption
            color: Theme.secondary
        }
    }
}
