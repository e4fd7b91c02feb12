import QtQuick
import QtQuick.Layouts
import Pellar.Kit
import Pellar.Themes

// Says which ways there will be to an AI on this computer.
ColumnLayout {
    id: options

    property string way: "Simple"
    readonly property var ways: ({
        Simple: "The model recommended for this " + Wording.machine + " will be offered here, to download and start.",
        HuggingFace: "Models found on HuggingFace will be listed here, to search and download.",
        Custom: "A model file of your own will be chosen here."
    })

    spacing: 0

    Box {
        Layout.alignment: Qt.AlignHCenter
        Layout.margins: 12
        implicitWidth: 296
        implicitHeight: 28
        fill: Theme.primary(0.05)
        line: Theme.primary(0.12)
        Accessible.role: Accessible.Grouping
        Accessible.name: "How"
        RowLayout {
            anchors { fill: parent; margins: 2 }
            spacing: 2
            Repeater {
                model: Object.keys(options.ways)
                delegate: Press {
                    id: segment
                    required property string modelData
                    Layout.fillWidth: true
                    Layout.fillHeight: true
                    Layout.preferredWidth: 1
                    text: modelData
                    corner: 5
                    isChosen: modelData === options.way
                    spokenRole: Accessible.RadioButton
                    onClicked: options.way = modelData
                    contentItem: Words { horizontalAlignment: Text.AlignHCenter; verticalAlignment: Text.AlignVCenter; text: segment.text }
                    background: Rectangle {
                        radius: 5
                        color: Theme.primary(segment.isChosen ? 0.16 : segment.isUnderPointer ? 0.06 : 0)
                        Behavior on color { Fade { response: Motion.selection } }
                    }
                }
            }
        }
    }
    Rectangle { Layout.fillWidth: true; implicitHeight: 1; color: Theme.primary(0.14) }
    Item {
        Layout.fillWidth: true
        Layout.fillHeight: true
        Column {
            anchors.centerIn: parent
            width: parent.width - 48
            spacing: 8
            Symbol { anchors.horizontalCenter: parent.horizontalCenter; name: "desktopcomputer"; size: 26; color: Theme.tertiary }
            Words { width: parent.width; horizontalAlignment: Text.AlignHCenter; text: "Local AI isn't in Pellar yet." }
            Words {
                width: parent.width
                horizontalAlignment: Text.AlignHCenter
                text: options.ways[options.way]
                font.pixelSize: Theme.callout
                color: Theme.secondary
                wrapMode: Text.Wrap
            }
        }
    }
}
