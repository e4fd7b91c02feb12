import QtQuick
import Pellar.Kit
import Pellar.Projects
import Pellar.Shared
import Pellar.Staff

// The page of the chosen project. Each has one of its own.
Item {
    id: view

    required property Personnel personnel
    required property ProjectThreads threads
    property QtObject sidebar // the window's RightSidebarSwitch
    property var bundles: []
    readonly property string shown: threads.project ? threads.project.handle : ""

    signal asked(var summon)
    signal wantsProject()
    signal wantsMembers()
    signal edited(string project)

    Repeater {
        model: [view.shown]
        delegate: Loader {
            required property string modelData
            anchors.fill: parent
            focus: true
            sourceComponent: modelData === "" ? none : project
        }
    }

    Component { id: none; ProjectsPanel { projects: view.threads.projects.projects.length; onWantsProject: view.wantsProject() } }
    Component {
        id: project
        StaffPage {
            id: page
            property var record
            Binding on record { when: view.threads.project !== undefined; value: view.threads.project; restoreMode: Binding.RestoreNone }
            tabs: view.threads.tabs
            symbol: "folder.fill"
            title: record.name
            canAdd: view.threads.canBegin
            sidebar: view.sidebar
            onAdded: view.threads.newThread()
            onAsked: summon => view.asked(summon)
            onDismissed: view.threads.choose("")
            profile: Component {
                ProjectProfile {
                    personnel: view.personnel
                    threads: view.threads
                    project: page.record
                    bundles: view.bundles
                    onAsked: summon => view.asked(summon)
                    onEdited: view.edited(page.record.handle)
                    onWantsMembers: view.wantsMembers()
                }
            }
        }
    }
}
