import QtQuick
import Pellar.Themes

// Fills a place that has nothing to show, or can't show it now. What is put into it is what the user can do about it.
Item {
    id: notice

    property string symbol
    property string title
    property string words
    default property alias remedy: remedy.data

    implicitWidth: column.width + 48
    implicitHeight: column.height + 48
    Accessible.role: Accessible.Grouping
    Accessible.name: title
    Accessible.description: words

    Column {
        id: column
        anchors.centerIn: parent
        width: Math.min(340, notice.width > 0 ? notice.width - 48 : 340)
        spacing: 8
        Symbol { anchors.horizontalCenter: parent.horizontalCenter; name: notice.symbol; size: 26; weight: Font.Light; color: Theme.tertiary }
        Words {
            width: parent.width
            horizontalAlignment: Text.AlignHCenter
            text: notice.title
            font.weight: Font.Medium
            color: Qt.alpha(Theme.ink, 0.75)
            wrapMode: Text.Wrap
        }
        Words {
            width: parent.width
            horizontalAlignment: Text.AlignHCenter
            text: notice.words
            font.pixelSize: Theme.caption
            color: Theme.secondary
            wrapMode: Text.Wrap
        }
        Row {
            id: remedy
            anchors.horizontalCenter: parent.horizontalCenter
            topPadding: 4
            spacing: 8
        }
    }
}
