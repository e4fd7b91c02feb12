import QtQuick
import Pellar.AIs
import Pellar.Kit
import Pellar.Themes

// How the tokens that providers grant would be shown. The figures are samples.
Item {
    TokenSamples { id: samples }
    PanelHeading {
        id: heading
        symbol: "memorychip"
        title: "AI Providers"
        Rectangle {
            implicitWidth: tag.implicitWidth + 14
            implicitHeight: 18
            radius: 9
            color: Theme.primary(0.08)
            Words { id: tag; anchors.centerIn: parent; text: "Sample figures"; font.pixelSize: Theme.caption; color: Theme.secondary }
        }
    }
    ScrollArea {
        anchors { top: heading.bottom; bottom: parent.bottom; left: parent.left; right: parent.right }
        Column {
            x: 16
            width: parent.width - 32
            topPadding: 14
            bottomPadding: 14
            spacing: 6
            Repeater {
                model: samples.all
                delegate: TokenUsageRow { required property var modelData; allotment: modelData }
            }
            Words {
                width: parent.width
                leftPadding: 2
                topPadding: 8
                text: "These numbers are made up, to try how the page looks. Nothing is counted or read from the providers yet."
                font.pixelSize: Theme.caption
                color: Theme.tertiary
                wrapMode: Text.Wrap
            }
        }
    }
}
