import QtQuick
import Pellar.AIs
import Pellar.Kit
import Pellar.Themes

// The providers that take a key, or the page of the one that is open.
ScrollArea {
    id: options

    required property VendorKeys keys
    required property string provider

    signal opened(string provider)
    signal pick(bool isNew)

    onProviderChanged: contentY = 0

    Loader {
        width: parent.width
        sourceComponent: options.provider === "" ? list : page
    }

    Component {
        id: page
        Item {
            implicitHeight: content.height + 28
            ProviderKeyPage {
                id: content
                x: 16
                y: 4
                width: parent.width - 32
                keys: options.keys
                provider: options.provider
                onPick: isNew => options.pick(isNew)
            }
        }
    }
    Component {
        id: list
        Column {
            topPadding: 8
            bottomPadding: 20
            spacing: 22
            Words {
                anchors.horizontalCenter: parent.horizontalCenter
                text: "Choose an AI Provider"
                font { pixelSize: 24; weight: Font.DemiBold }
                color: Qt.alpha(Theme.ink, 0.9)
                Accessible.role: Accessible.Heading
                Accessible.name: text
            }
            Grid {
                id: grid
                readonly property real room: options.width - 32
                readonly property real cell: Math.min(200, (room - spacing * (columns - 1)) / columns)

                anchors.horizontalCenter: parent.horizontalCenter
                columns: Math.max(1, Math.floor((room + spacing) / (150 + spacing)))
                spacing: 14
                Repeater {
                    model: options.keys.providers
                    delegate: ProviderBox {
                        id: box
                        required property string modelData
                        width: grid.cell
                        text: modelData
                        isReady: key.isKept
                        note: isReady ? "Key saved" : "Add a key"
                        onClicked: options.opened(modelData)
                        ProviderKey { id: key; keys: options.keys; provider: box.modelData }
                        ProviderMark { anchors.fill: parent; provider: box.modelData }
                    }
                }
                ProviderBox {
                    width: grid.cell
                    enabled: false
                    opacity: 0.45
                    text: "Custom AI Server"
                    note: "Not yet"
                    Symbol { anchors.fill: parent; name: "server.rack"; size: 29 }
                }
            }
        }
    }
}
