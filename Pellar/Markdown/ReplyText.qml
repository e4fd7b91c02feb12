import QtQuick
import Pellar.Kit
import Pellar.Markdown
import Pellar.Themes

// What an agent says, drawn block by block: Markdown with its lines as they were written. All of it is there: a long text is a page of its own,
// see ReplyPage.
Column {
    id: view

    property var text // see Reply
    property string finding // the words that are looked for
    property int active: -1 // the hit that the search has come to
    property var pictures: source => "" // the path of a picture's file, where the picture may be shown
    property var follow: link => Links.open(link) // what a press on a link does

    // The item of one block of the text, to scroll to.
    function block(id: int): Item {
        for (let at = 0; at < blocks.count; ++at)
            if (blocks.itemAt(at).row.id === id)
                return blocks.itemAt(at)
        return null
    }

    Reply { id: reply; text: view.text; keepsBreaks: true; finding: view.finding; active: view.active; theme: Theme.values }
    Repeater {
        id: blocks

        model: reply.blocks
        delegate: ReplyBlockView { width: view.width; room: width; pictures: view.pictures; follow: view.follow }
    }
}
