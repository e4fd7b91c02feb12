import QtQuick
import Pellar.Kit
import Pellar.Library
import Pellar.Projects
import Pellar.Shared
import Pellar.Staff

// The page of the chosen project. Each has one of its own.
Item {
    id: view

    required property Personnel personnel
    required property ProjectThreads threads
    property QtObject sidebar // the window's RightSidebarSwitch
    property KnowledgeLibrary library: null

    signal asked(var summon)
    signal wantsProject()
    signal wantsMembers()
    signal edited(string project)

    function takeKeyboard() { chosenPage.itemAt(0).item?.takeKeyboard?.() } // the chat that is shown, if one is

    Repeater {
        id: chosenPage
        model: [view.threads.chosen]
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
            KeptRecord { id: own; chosen: view.threads.project }
            tabs: view.threads.tabs
            symbol: "folder.fill"
            title: own.record.name
            canAdd: view.threads.canBegin
            sidebar: view.sidebar
            onAdded: view.threads.newThread()
            onAsked: summon => view.asked(summon)
            onDismissed: view.threads.choose("")
            profile: Component {
                ProjectProfile {
                    personnel: view.personnel
                    threads: view.threads
                    project: own.record
                    library: view.library
                    onAsked: summon => view.asked(summon)
                    onEdited: view.edited(own.record.handle)
                    onWantsMembers: view.wantsMembers()
                }
            }
        }
    }
}
