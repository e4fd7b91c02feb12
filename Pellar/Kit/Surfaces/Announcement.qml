import QtQuick

// Has a screen reader say something by itself, once: as soon as it is in sight in the window that the user is in.
//   Announcement { id: news }    then news.say(() => "It is done")
Item {
    id: announcement

    property var unsaid: [] // functions that give the words
    readonly property bool isInSight: visible && Window.active

    onIsInSightChanged: if (isInSight) settling.restart()

    function say(words: var) {
        unsaid = unsaid.concat(words)
        tell()
    }

    function tell() {
        if (unsaid.length === 0 || !isInSight || settling.running)
            return
        const words = Array.from(new Set(unsaid.map(give => give()))).join("\n").trim()
        unsaid = []
        if (words !== "")
            news.createObject(announcement, { words: words })
    }

    // A reader is busy with all that is new on a page, and leaves out what isn't about the keyboard's place.
    Timer { id: settling; interval: 1000; onTriggered: announcement.tell() }
    Component {
        id: news
        Item {
            id: piece
            required property string words

            visible: announcement.isInSight
            width: 1
            height: 1
            Accessible.role: Accessible.Notification
            Accessible.name: words
            onVisibleChanged: if (!visible) destroy() // or it would be said again when it comes back
            Timer { interval: 10000; running: true; onTriggered: piece.destroy() } // a slow reader has asked for the words by then
        }
    }
}
