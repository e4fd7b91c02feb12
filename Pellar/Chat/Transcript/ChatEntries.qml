import QtQuick
import QtQuick.Templates as T
import Pellar.Chat
import Pellar.Kit
import Pellar.Made
import Pellar.Themes

// A chat's transcript, and below it the cards that wait for the user. It keeps its end in view while it grows, until the user
// scrolls away from there.
Item {
    id: view

    property ChatLines lines
    property MadeShown shownMade: null // the place for the page of something that was made here
    property bool isBusy // a turn is running
    property var voices: ({}) // the agents heard in the chat, by their handles
    property string partner // whom the user talks to
    property var greeting: ({ symbol: "", words: "" }) // for a chat in which nothing was said
    property var pending: [] // the questions that wait for the user
    property bool asksForAnother: false // the first one comes from an agent whose steps aren't shown here
    property string failure
    property alias finding: finder.words // what is looked for
    property bool isFinding // the find field is open
    readonly property alias finder: finder
    readonly property alias news: news
    property int work: WorkingBox.Away
    property string note // what the agent is doing
    property var openThread // is given the Summon of a thread that the user opens; undefined where the window can't open one
    property Item background // what the top fades into
    default property alias cards: more.data // further cards that wait for the user

    readonly property alias count: list.count
    property var opened: ({}) // the rows that the user opened, by their ids
    property var openedSteps: ({}) // the same for the steps of each row
    readonly property real room: width - 48 - (ScrollBars.stay ? 12 : 0) // for the lines and the cards
    readonly property Item focused: Window.activeFocusItem
    readonly property string asked: pending.length > 0 ? pending[0].id : "" // by the card in front

    signal answered(var id, var answer)

    onIsFindingChanged: if (isFinding) finder.prepare()
    onAskedChanged: if (asked !== "") readCards()
    onFailureChanged: if (failure !== "") readCards()
    onFocusedChanged: if (focused?.visualFocus) reveal(focused)

    Connections { // a link in a text learns later that the keyboard has come to it
        target: view.focused
        ignoreUnknownSignals: true
        function onVisualFocusChanged() {
            if (view.focused?.visualFocus)
                view.reveal(view.focused)
        }
    }

    // Has a screen reader say what waits for the user.
    function readCards() {
        Qt.callLater(() => { if (Window.window) news.say(() => SpokenCard.words(waiting)) }) // the chat may be taken away by then
    }

    function toggle(row: int) {
        opened = Object.assign({}, opened, { [row]: !opened[row] })
        openedSteps = Object.assign({}, openedSteps, { [row]: {} })
    }

    function toggleStep(row: int, step: int) {
        const steps = openedSteps[row] ?? {}
        openedSteps = Object.assign({}, openedSteps, { [row]: Object.assign({}, steps, { [step]: !steps[step] }) })
    }

    function toEnd() {
        glide(() => list.positionViewAtEnd())
    }

    // By the keys with which pages are read, wherever in the chat the keyboard is.
    function turn(event: var): bool {
        return PageKeys.turn(event, list)
    }

    // Brings an entry to the top.
    function show(entry: int) {
        bring(entry, -1, () => 40)
    }

    function bring(entry: int, block: int, roomAbove: var) {
        following.leave()
        glide(() => {
            const row = lines.rowOf(entry)
            list.positionViewAtIndex(row, ListView.Beginning)
            const place = list.itemAtIndex(row)?.place(entry, block)
            if (place)
                list.contentY = Math.max(list.originY, Math.min(place.mapToItem(list.contentItem, 0, 0).y - roomAbove(place), list.end - list.height))
        })
    }

    // Scrolls as far as it takes to see what the keyboard has come to, with the whole line that it stands in, if there is room.
    function reveal(item: Item) {
        let parent = item, row = null
        for (; parent && parent !== list; parent = parent.parent)
            row = parent.parent === list.contentItem ? parent : row
        if (!parent)
            return
        const seen = row && row.height < list.height - 94 ? row : item
        const top = seen.mapToItem(list, 0, 0).y
        const hidden = Math.min(0, top - 42) + Math.max(0, top + seen.height + 52 - list.height)
        list.contentY = Math.max(list.originY, Math.min(list.contentY + hidden, list.end - list.height))
    }

    // Moves to where `place` puts the list. Only the last stretch of a long way is seen.
    function glide(place: var) {
        const from = list.contentY
        place()
        const to = list.contentY
        moving.place = place
        moving.from = Math.max(to - list.height, Math.min(from, to + list.height))
        moving.to = to
        moving.restart()
    }

    Announcement { id: news }
    ChatFinder {
        id: finder
        lines: view.lines
        onCame: view.bring(at.entry, at.block ?? -1, place => (list.height - place.height) / 2)
    }
    ListView {
        id: list
        objectName: "list"

        readonly property real end: footerItem ? footerItem.y + footerItem.height : 0 // unlike contentHeight, no guess when it is in view

        anchors.fill: parent
        model: view.lines
        currentIndex: -1 // a current row would always exist, and have its place among the buttons that the Tab key goes to
        boundsBehavior: Flickable.StopAtBounds
        clip: true
        cacheBuffer: 600
        T.ScrollBar.vertical: ScrollBar { id: bar }
        onMovementStarted: moving.stop()

        FingerDrag { }
        RowStop { view: list; isChat: true }

        header: Item { height: 42 }
        delegate: ChatRow {
            x: 24
            width: view.room
            chat: view
        }
        footer: Item {
            width: ListView.view.width
            height: (waiting.height > 0 ? waiting.room + waiting.height : 0) + 52
        }
    }

    // It stands in the footer's place, but not in the footer: the keyboard comes to it behind the last row.
    Column {
        id: waiting
        parent: list
        x: 24
        y: (list.footerItem?.y ?? 0) - list.contentY + room
        width: view.room
        spacing: 14

        readonly property real room: view.count > 0 ? 14 : 0 // between it and the last row

        Loader {
            width: parent.width
            active: view.count === 0 && !view.isBusy && view.pending.length === 0 && view.failure === "" && more.height === 0
            visible: active
            sourceComponent: ChatNothing { room: view.height; symbol: view.greeting.symbol; partner: view.partner; words: view.greeting.words }
        }
        Loader {
            width: parent.width
            active: view.pending.length > 0
            visible: active
            sourceComponent: AskingCard {
                pending: view.pending[0]
                showsAll: !view.lines.endsWithSteps || view.asksForAnother // the step that it's about isn't right above
                onAnswered: (id, answer) => view.answered(id, answer)
                onOpened: view.toEnd()
            }
        }
        ChatCard { width: parent.width; visible: view.failure !== ""; symbol: "exclamationmark.triangle"; title: "That didn't go through"; detail: view.failure }
        Column { id: more; width: parent.width; spacing: 14 }
    }

    EndFollower { id: following; list: list; end: list.end; isHeld: bar.pressed }
    Spring {
        id: moving
        property var place
        target: list
        property: "contentY"
        response: Motion.content
        onFinished: place()
    }

    TopFade { width: parent.width; background: view.background }
    ToEndButton {
        readonly property bool isNeeded: !following.isFollowing && following.isAboveEnd
        anchors.horizontalCenter: parent.horizontalCenter
        y: parent.height - height - (view.work === WorkingBox.Away ? 12 : 51)
        opacity: isNeeded ? 1 : 0
        scale: isNeeded ? 1 : 0.85
        visible: opacity > 0
        onClicked: view.toEnd()
        Behavior on y { Spring { response: Motion.small } }
        Behavior on scale { Spring { response: Motion.small } }
        Behavior on opacity { Fade { response: Motion.small } }
    }
    WorkingBox {
        x: 24
        y: parent.height - height
        width: Math.min(parent.width - 48, 300)
        stage: view.work
        note: view.note
    }
}
