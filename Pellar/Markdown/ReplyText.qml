import QtQuick
import Pellar.Kit
import Pellar.Markdown
import Pellar.Themes

// A Markdown text, drawn block by block.
Column {
    id: view

    property string text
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

    Reply { id: reply; text: view.text; finding: view.finding; active: view.active; theme: Theme.values }
    Repeater {
        id: blocks

        model: reply.blocks
        delegate: Item {
            required property var row

            x: row.indent
            width: view.width - x
            height: row.above + drawing.height

            Loader {
                id: drawing

                readonly property var row: parent.row
                readonly property string file: row.kind === ReplyPart.Picture ? view.pictures(row.mark) : ""

                y: row.above
                width: parent.width
                sourceComponent: row.kind === ReplyPart.Rule ? rule : row.kind === ReplyPart.Code ? code
                    : row.kind === ReplyPart.Table ? table : file !== "" ? picture : prose
            }
        }
    }

    Component { id: prose; ReplyProse { row: parent.row; follow: view.follow } }
    Component { id: code; CodeBlock { code: parent.row.text; language: parent.row.mark } }
    Component { id: table; TableBlock { table: parent.row.table; follow: view.follow } }
    Component { id: picture; PictureBlock { file: parent.file; caption: parent.row.text.text } }
    Component {
        id: rule
        Item {
            implicitHeight: 9
            Rectangle { anchors.verticalCenter: parent.verticalCenter; width: Math.min(parent.width, 680); height: 1; color: Theme.primary(0.12) }
        }
    }
}
