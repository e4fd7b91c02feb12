import QtQuick
import Pellar.Chat
import Pellar.Kit
import Pellar.Made
import Pellar.Markdown
import Pellar.Shared
import Pellar.Themes

// One line of a transcript.
Column {
    id: line

    required property var row // a ChatLine
    required property int index
    property Item chat
    readonly property var entry: row.entry
    readonly property var activity: row.activity
    readonly property var thread: row.thread
    readonly property var made: row.made
    readonly property bool isArriving: chat.isBusy && index === chat.count - 1
    readonly property var at: chat.finder.at
    readonly property bool isFound: at !== undefined && (entry ? at.entry === entry.id : activity ? activity.has(at.entry) : false)
    readonly property int active: entry && isFound ? at.index : -1

    // The item of an entry, or of one block of what was said in it, to scroll to.
    function place(entry: int, block: int): Item {
        return drawing.item?.place?.(entry, block) ?? line
    }

    Component.onCompleted: {
        takePlace()
        Qt.callLater(takePlace) // where it comes between two others, the view doesn't know of it yet
    }

    function takePlace() {
        RowOrder.put(line, ListView.view?.itemAtIndex(index + 1) ?? null)
    }

    topPadding: index > 0 && drawing.item && !(made && drawing.height === 0) ? 14 : 0

    Loader {
        active: line.row.speaker !== ""
        visible: active
        sourceComponent: SpeakerLine { topPadding: 4; bottomPadding: 6; handle: line.row.speaker; agent: line.chat.voices[handle] }
    }
    Loader {
        id: drawing
        width: parent.width
        sourceComponent: {
            if (line.activity)
                return activityCard
            if (line.thread)
                return threadCard
            if (line.made)
                return madeCard
            switch (line.entry.kind) {
                case LiveItem.Prompt: return prompt
                case LiveItem.Reply: return reply
                case LiveItem.Notice: return notice
                case LiveItem.Thinking: return line.isArriving ? null : thought
            }
            return null
        }
    }

    function showing(): int {
        return entry.id === chat.lines.lastSaid ? WithFoot.Always : WithFoot.UnderPointer
    }

    Component {
        id: prompt
        WithFoot {
            entry: line.entry
            isMine: true
            showing: line.showing()
            Message { room: line.width - 56; text: line.entry.text; files: line.entry.files; finding: line.chat.finding; active: line.active }
        }
    }
    Component {
        id: reply
        WithFoot {
            function place(entry: int, block: int): Item { return said.block(block) }

            entry: line.entry
            showing: line.isArriving ? WithFoot.Never : line.showing()
            ReplyText {
                id: said
                width: line.width
                text: line.entry
                finding: line.chat.finding
                active: line.active
                follow: link => line.chat.shownMade ? line.chat.shownMade.sites.follow(link) : Links.open(link)
            }
        }
    }
    Component { id: thought; ThoughtLine { label: line.entry.thoughtLabel; text: line.entry.text; isOpen: line.chat.opened[line.row.id] === true; onToggled: line.chat.toggle(line.row.id) } }
    Component { id: notice; SelectableText { text: line.entry.text; font.pixelSize: 12; color: Theme.secondary } }
    Component {
        id: activityCard
        ActivityCard {
            activity: line.activity
            isWaiting: line.chat.pending.length > 0
            isOpen: line.isFound || line.chat.opened[line.row.id] === true
            opened: line.chat.openedSteps[line.row.id] ?? {}
            shownMade: line.chat.shownMade
            finding: line.chat.finding
            at: line.isFound ? line.at : undefined
            onToggled: line.chat.toggle(line.row.id)
            onStepToggled: step => line.chat.toggleStep(line.row.id, step)
        }
    }
    Component { id: madeCard; MadeCard { made: line.made; shown: line.chat.shownMade } }
    Component { id: threadCard; ThreadCard { thread: line.thread; open: line.chat.openThread } }
}
