import QtQuick
import QtQuick.Layouts
import Pellar.Chat
import Pellar.Kit
import Pellar.Themes

// A chat that is in use. A click opens it.
Press {
    id: button

    required property var row // an ActiveChat
    property date now
    readonly property string title: row.title || "Chat"

    implicitHeight: 44
    corner: 10
    Accessible.name: title + ", with " + row.with
    contentItem: RowLayout {
        spacing: 10
        Item {
            Layout.leftMargin: 12
            implicitWidth: 20
            Symbol { anchors.centerIn: parent; name: button.row.symbol; size: 13; color: Theme.accentInk }
        }
        Column {
            Layout.fillWidth: true
            spacing: 1
            Words { width: parent.width; text: button.title; font.weight: Font.Medium }
            Words { width: parent.width; text: "with " + button.row.with; font.pixelSize: Theme.caption; color: Theme.secondary }
        }
        Words { text: ChatText.ago(button.row.updated, button.now); font { pixelSize: 11; weight: Font.Medium } color: Theme.secondary }
        Symbol { Layout.rightMargin: 12; name: "chevron.right"; size: 10; weight: Font.DemiBold; color: Theme.tertiary }
    }
    background: Box { radius: 10; fill: Theme.primary(button.isUnderPointer ? 0.09 : 0.05); line: Theme.primary(0.08) }
}
