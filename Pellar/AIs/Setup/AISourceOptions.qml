import QtQuick
import QtQuick.Layouts
import Pellar.AIs
import Pellar.Kit
import Pellar.Themes

// The ways to an AI of one source: the providers and their keys, or what there will be on this computer.
CardSurface {
    id: options

    required property bool isLocal
    required property VendorKeys keys
    property string provider // whose key page is open

    signal back()
    signal pick(string provider, bool isNew)

    ColumnLayout {
        anchors { fill: parent; margins: 1 }
        spacing: 0

        RowLayout {
            spacing: 0
            BackLink {
                id: back
                text: options.provider === "" ? "AI Main Menu" : "Provider List"
                onClicked: options.provider === "" ? options.back() : options.provider = ""
                KeyAnswer { key: Qt.Key_Escape; onPressed: back.clicked() }
            }
            Item { Layout.fillWidth: true }
            Symbol { name: options.isLocal ? "desktopcomputer" : "network" }
            Words {
                Layout.margins: 16
                Layout.leftMargin: 6
                text: options.isLocal ? "Local AI" : "Remote AI"
                font.weight: Font.DemiBold
            }
        }
        Rectangle { Layout.fillWidth: true; implicitHeight: 1; color: Theme.primary(0.14) }
        Artwork {
            Layout.fillWidth: true
            implicitHeight: Math.max(0, Math.min(options.isLocal ? 244 : 180, options.height - 400)) // in a low window the page below needs the room
            name: options.isLocal ? "AIs/AISetupLocal" : "AIs/AISetupRemote"
            fadesFrom: 0.84
        }
        Loader {
            Layout.fillWidth: true
            Layout.fillHeight: true
            sourceComponent: options.isLocal ? local : remote
        }
    }

    Component { id: local; LocalOptions { } }
    Component {
        id: remote
        RemoteOptions {
            keys: options.keys
            provider: options.provider
            onOpened: provider => options.provider = provider
            onPick: isNew => options.pick(provider, isNew)
        }
    }

    component BackLink: Press {
        id: link
        Layout.margins: 11
        Layout.leftMargin: 7
        Layout.rightMargin: 7
        corner: 7
        contentItem: Item {
            implicitWidth: label.width + 18
            implicitHeight: label.height + 10
            Row {
                id: label
                anchors.centerIn: parent
                spacing: 5
                Symbol { anchors.verticalCenter: parent.verticalCenter; name: "chevron.left" }
                Words { text: link.text }
            }
        }
        background: Box { fill: Theme.primary(link.isUnderPointer ? 0.08 : 0); line: Theme.primary(link.isUnderPointer ? 0.12 : 0) }
    }
}
