import QtQuick

// Has a screen reader say something by itself, once: as soon as it is in sight in the window that the user is in.
//   Announcement { id: news }    then news.say(() => "It is done")
Loader {
    id: announcement

    property var unsaid: [] // functions that give the words
    property string words
    readonly property bool isInSight: visible && Window.active

    function say(words: var) {
        unsaid = unsaid.concat(words)
        tell()
    }

    function tell() {
        if (unsaid.length === 0 || !isInSight)
            return
        active = false // the same words once more are news, too
        words = Array.from(new Set(unsaid.map(give => give()))).join("\n").trim()
        unsaid = []
        active = words !== ""
    }

    active: false
    onIsInSightChanged: isInSight ? tell() : active = false
    sourceComponent: Item { width: 1; height: 1; Accessible.role: Accessible.Notification; Accessible.name: announcement.words }

    Timer { interval: 10000; running: announcement.active; onTriggered: announcement.active = false } // a slow reader has asked for it by then
}
