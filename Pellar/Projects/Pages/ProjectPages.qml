import QtQuick
import Pellar.Chat
import Pellar.Kit
import Pellar.Projects
import Pellar.Shared
import Pellar.Staff
import Pellar.Themes

// The lower half of a project's profile.
Column {
    id: pages

    required property var project
    property var threads: [] // of SessionInfo and AgentChat, the latest first
    property var files
    property ProfileSide side
    property var bundles: []
    property var routines: []
    property Component members
    property int page: project.members.length === 0 ? ProjectPage.Members : ProjectPage.Threads
    property date now: new Date()

    readonly property var looks: ({
        [ProjectPage.Threads]: ["Threads", "bubble.left.and.bubble.right"],
        [ProjectPage.Files]: ["Recent Files", "folder"],
        [ProjectPage.Plan]: ["Plan", "checklist"],
        [ProjectPage.Knowledge]: ["Knowledge", "books.vertical"],
        [ProjectPage.Members]: ["Members", "person.2"],
        [ProjectPage.Routines]: ["Routines", "clock.arrow.circlepath"]
    })

    signal openedThread(var thread)
    signal openedFile(var artifact)
    signal openedTask(string session)
    signal openedBundle(var bundle)

    width: parent ? parent.width : 0
    spacing: 10
    Timer { interval: 30000; repeat: true; running: pages.visible; onTriggered: pages.now = new Date() }

    SubtabStrip {
        width: parent.width
        tabs: Object.keys(pages.looks).map(Number)
        title: page => pages.looks[page][0]
        symbol: page => pages.looks[page][1]
        selection: pages.page
        leading: 22
        onChose: page => pages.page = page
    }
    Loader {
        readonly property bool isMembers: pages.page === ProjectPage.Members
        x: isMembers ? 22 : 12
        width: parent.width - 2 * x
        sourceComponent: isMembers ? pages.members : list
    }

    Component {
        id: list
        Column {
            spacing: 2
            Words {
                visible: pages.page === ProjectPage.Plan && text !== ""
                leftPadding: 10
                bottomPadding: 4
                text: pages.side ? [pages.side.progress, pages.side.goal].filter(words => words !== "").join(" · ") : ""
                font.pixelSize: Theme.caption
                color: Theme.secondary
            }
            ProfileList {
                model: [pages.threads, pages.files, pages.side ? pages.side.tasks : [], pages.bundles, [], pages.routines][pages.page]
                nothing: ProjectPage.nothing(pages.page, pages.project)
                delegate: [thread, file, task, bundle, thread, routine][pages.page]
            }
        }
    }
    Component {
        id: thread
        ProfileRow {
            required property var modelData
            width: ListView.view.width
            symbol: modelData.isAgentsOnly ? "person.2" : "bubble.left"
            text: modelData.title
            detail: (modelData.isAgentsOnly ? "Agents only · " : "") + ChatText.ago(modelData.updated, pages.now)
            isButton: true
            onClicked: pages.openedThread(modelData)
        }
    }
    Component {
        id: file
        ProfileRow {
            required property var row
            width: ListView.view.width
            symbol: row.symbol
            text: row.title
            detail: row.kindTitle + " · " + ChatText.ago(row.at, pages.now)
            help: row.title
            file: row.dragged
            isButton: true
            onClicked: pages.openedFile(row)
        }
    }
    Component {
        id: task
        ProfileRow {
            required property var modelData
            width: ListView.view.width
            symbol: modelData.symbol
            text: modelData.title
            detail: modelData.detail
            isButton: modelData.opens !== ""
            onClicked: pages.openedTask(modelData.opens)
        }
    }
    Component {
        id: bundle
        ProfileRow {
            required property var modelData
            width: ListView.view.width
            symbol: "books.vertical"
            text: modelData.bundle.title
            detail: modelData.documents + " document" + (modelData.documents === 1 ? "" : "s")
            help: text
            isButton: true
            onClicked: pages.openedBundle(modelData)
        }
    }
    Component {
        id: routine
        ProfileRow {
            required property var modelData
            width: ListView.view.width
            symbol: modelData.symbol
            text: modelData.title
            detail: modelData.detail
        }
    }
}
