import QtQuick
import QtQuick.Templates as T
import Pellar.Kit
import Pellar.Library
import Pellar.Markdown
import Pellar.Themes

// What a bundle is about, all that it holds, who can use it and what was done to it.
ListView {
    id: page

    required property BundleReader reader
    readonly property var facts: reader.facts
    readonly property real room: Math.min(760, width - 64)
    readonly property real margin: (width - room) / 2

    model: reader.entries
    currentIndex: -1
    clip: true
    boundsBehavior: Flickable.StopAtBounds
    spacing: 6
    T.ScrollBar.vertical: ScrollBar { }
    FingerDrag { }
    RowKeys { view: page }
    StayAtStart { target: page }

    Component {
        id: folder
        Words { topPadding: 10; text: parent.row.title; font.weight: Font.DemiBold; color: Theme.primary(0.8); Accessible.role: Accessible.Heading; Accessible.name: text }
    }
    Component { id: card; DocumentCard { entry: parent.row; onClicked: page.reader.show(entry.id) } }

    component Nothing: Words { width: parent.width; color: Theme.secondary; wrapMode: Text.Wrap }

    header: Column {
        x: page.margin
        width: page.room
        topPadding: 28

        Row {
            width: parent.width
            spacing: 16
            Plate {
                width: 56
                height: 56
                radius: 14
                fill: Theme.ramp(Theme.accent, Qt.alpha(Theme.accent, 0.6))
                isDiagonal: true
                Symbol { anchors.centerIn: parent; name: "books.vertical.fill"; size: 24; weight: Font.Medium; color: Theme.inkOnAccent }
            }
            Column {
                width: parent.width - 72
                spacing: 6
                Words { width: parent.width; text: page.reader.bundle.title; font { pixelSize: 30; weight: Font.Bold } wrapMode: Text.Wrap }
                SelectableText { width: parent.width; text: page.reader.bundle.description; color: Theme.secondary }
            }
        }
        BundleChips { width: parent.width; topPadding: 16; chips: page.facts.chips }
        BundleHeading { title: "Contents"; topPadding: 30; bottomPadding: 10 }
        Nothing { visible: page.count === 0; text: "There's nothing in this bundle yet." }
    }
    delegate: Loader {
        required property var row
        x: page.margin + row.depth * 16
        width: page.room - row.depth * 16
        sourceComponent: row.isFolder ? folder : card
    }
    footer: Column {
        x: page.margin
        width: page.room
        bottomPadding: 28
        spacing: 6

        component Facts: Column {
            id: part
            property string title
            property var facts
            width: parent.width
            visible: facts.length > 0
            spacing: 6
            BundleHeading { title: part.title; topPadding: 24; bottomPadding: 4 }
            Repeater {
                model: part.facts
                BundleFactRow { required property var modelData; width: part.width; fact: modelData; onClicked: page.reader.looked(fact.link) }
            }
        }

        BundleHeading { title: "Who Can Use It"; topPadding: 30; bottomPadding: 4 }
        Nothing { visible: page.facts.readers.length === 0; text: "It isn't attached to anyone yet: no session is told it's there." }
        Repeater {
            model: page.facts.readers
            BundleFactRow { required property var modelData; width: page.room; fact: modelData }
        }
        Facts { title: "Files It Keeps"; facts: page.facts.files }
        Facts { title: "Latest Changes"; facts: page.facts.changes }
    }
}
