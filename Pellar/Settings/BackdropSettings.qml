import QtQuick
import Pellar.Kit
import Pellar.Themes

// The still texture behind the pages of the workspace on screen.
Column {
    id: section

    required property var tints
    readonly property var backdrop: ThemeChoice.backdrop
    readonly property bool hasTexture: backdrop.texture !== BackdropTexture.None

    spacing: 12

    Words { text: "Background"; font { pixelSize: Theme.caption; weight: Font.DemiBold } color: Theme.secondary }
    Labelled {
        title: "Texture"
        Chooser {
            width: 180
            name: "Texture"
            options: [BackdropTexture.None, BackdropTexture.Mist, BackdropTexture.Paper, BackdropTexture.Washes, BackdropTexture.Contours]
            title: texture => ["None", "Mist", "Paper", "Washes", "Contours"][texture]
            chosen: section.backdrop.texture
            onChose: texture => ThemeChoice.backdrop.texture = texture
        }
    }
    Column {
        width: parent.width
        spacing: 12
        enabled: section.hasTexture
        opacity: enabled ? 1 : 0.4
        Labelled {
            title: "Strength"
            Slider {
                name: "Strength"
                opacity: 1
                value: section.backdrop.strength
                onMoved: ThemeChoice.backdrop.strength = value
            }
            Words {
                height: 20
                verticalAlignment: Text.AlignVCenter
                text: Math.round(section.backdrop.strength * 100) + "%"
                font.pixelSize: Theme.caption
                color: Theme.secondary
            }
        }
        Labelled {
            title: "Tint"
            TintSwatch {
                name: "Theme colour"
                colour: Theme.values.wave.colour
                isChosen: !section.tints.some(tint => tint.name === section.backdrop.tint)
                onClicked: ThemeChoice.backdrop.tint = ""
            }
            Item { width: 1; height: 24; Rectangle { y: 4; width: 1; height: 16; color: Theme.primary(0.14) } }
            Repeater {
                model: section.tints
                delegate: TintSwatch {
                    required property var modelData
                    name: modelData.name
                    colour: modelData.colour
                    isChosen: name === section.backdrop.tint
                    onClicked: ThemeChoice.backdrop.tint = name
                }
            }
        }
        Toggle {
            opacity: 1
            text: "Texture behind chats"
            checked: section.backdrop.isBehindChats
            onToggled: ThemeChoice.backdrop.isBehindChats = checked
        }
    }
    SettingNote {
        text: "The texture is still, so it costs nothing while Pellar runs. Chats are plain unless it's turned on for them. Each workspace has its own."
    }

    // However many colours there are, they are one stop for the Tab key.
    component Labelled: FocusScope {
        id: labelled
        readonly property Item contentItem: control
        readonly property int orientation: Qt.Horizontal
        property alias title: label.text
        default property alias control: control.data
        width: parent.width
        height: control.height
        Words { id: label; width: 64; anchors.verticalCenter: parent.verticalCenter }
        Flow { id: control; x: 74; width: parent.width - x; spacing: 7 }
        RowStop { view: labelled }
    }
}
