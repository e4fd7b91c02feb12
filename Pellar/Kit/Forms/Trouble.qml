import QtQuick
import Pellar.Themes

// Says what went wrong, and has a screen reader say it. It takes no room while nothing did.
Words {
    width: parent ? parent.width : implicitWidth
    visible: text !== ""
    font.pixelSize: Theme.caption
    color: Theme.secondary
    wrapMode: Text.Wrap
    onTextChanged: () => { if (text !== "") news.say(() => text) }

    Announcement { id: news }
}
