import QtQuick
import Pellar.Kit
import Pellar.Library
import Pellar.Markdown
import Pellar.Shared
import Pellar.Themes

// The page of a skill, a connector or a blueprint.
Item {
    id: page

    required property var plugin
    required property PluginRoster plugins

    signal dismissed()

    Keys.onPressed: event => event.accepted = PageKeys.turn(event, area)
    ProfileTabs {
        id: strip
        width: parent.width
        symbol: PluginKinds.symbols[page.plugin.kind]
        title: page.plugin.title
        onDismissed: page.dismissed()
    }
    ScrollArea {
        id: area
        anchors { top: strip.bottom; bottom: parent.bottom; left: parent.left; right: parent.right }
        Column {
            x: 22
            width: parent.width - 44
            topPadding: 22
            bottomPadding: 22
            spacing: 24

            Item {
                width: parent.width
                height: Math.max(picture.height, about.height)
                PluginPicture { id: picture; side: 84; plugin: page.plugin }
                Column {
                    id: about
                    x: 102
                    width: parent.width - x
                    spacing: 6
                    Words { width: parent.width; text: page.plugin.title; font { pixelSize: 26; weight: Font.DemiBold } wrapMode: Text.Wrap }
                    Words { text: PluginKinds.one[page.plugin.kind]; font { pixelSize: 14; weight: Font.Medium } color: Theme.secondary }
                    Words {
                        width: parent.width
                        topPadding: 2
                        visible: text !== ""
                        text: page.plugin.description
                        color: Theme.primary(0.8)
                        lineHeight: 1.2
                        wrapMode: Text.Wrap
                    }
                    Flow {
                        width: parent.width
                        topPadding: 6
                        spacing: 8
                        Repeater {
                            model: page.plugin.facts
                            delegate: ProfileChip { required property var modelData; symbol: modelData.symbol; text: modelData.words }
                        }
                    }
                    SelectableText {
                        width: parent.width
                        topPadding: 2
                        visible: text !== ""
                        text: page.plugin.location
                        font.pixelSize: Theme.caption
                        color: Theme.tertiary
                        wrapMode: TextEdit.WrapAnywhere
                    }
                }
            }
            Column {
                width: parent.width
                spacing: 10
                visible: page.plugin.secrets.length > 0
                Words { text: "KEPT IN YOUR " + Wording.keyKeeper.toUpperCase(); font { pixelSize: 10; weight: Font.DemiBold; letterSpacing: 0.8 } color: Theme.secondary }
                Repeater {
                    model: page.plugin.secrets.length // one that is kept changes nothing in the rows of the others
                    delegate: PluginSecretRow {
                        required property int index
                        width: parent.width
                        server: page.plugin.name
                        secret: page.plugin.secrets[index] ?? ({ name: "", isKept: false, about: "" }) // as it goes
                        plugins: page.plugins
                    }
                }
            }
            Repeater {
                model: page.plugin.sections
                delegate: Column {
                    id: section
                    required property var modelData
                    width: parent.width
                    spacing: 10
                    visible: modelData.entries.length > 0
                    Words {
                        text: section.modelData.title.toUpperCase()
                        font { pixelSize: 10; weight: Font.DemiBold; letterSpacing: 0.8 }
                        color: Theme.secondary
                    }
                    Repeater {
                        model: section.modelData.entries
                        delegate: Box {
                            id: entry
                            required property int index
                            required property var modelData
                            width: section.width
                            height: words.height + 24
                            radius: 10
                            fill: Theme.primary(0.04)
                            line: Theme.primary(0.08)
                            Rectangle {
                                x: 12
                                y: 12
                                width: 24
                                height: 24
                                radius: 12
                                visible: section.modelData.isNumbered
                                color: Theme.primary(0.08)
                                Words { anchors.centerIn: parent; text: entry.index + 1; font { pixelSize: 12; weight: Font.DemiBold } color: Theme.secondary }
                            }
                            Column {
                                id: words
                                x: section.modelData.isNumbered ? 48 : 12
                                y: 12
                                width: parent.width - x - 12
                                spacing: 4
                                Flow {
                                    width: parent.width
                                    spacing: 8
                                    Words { width: Math.min(implicitWidth, parent.width); text: entry.modelData.title; font { pixelSize: 14; weight: Font.DemiBold } wrapMode: Text.Wrap }
                                    ProfileChip { visible: text !== ""; symbol: "checkmark.seal"; text: entry.modelData.tag }
                                }
                                Words { width: parent.width; visible: text !== ""; text: entry.modelData.text; color: Theme.primary(0.8); wrapMode: Text.Wrap }
                                Words {
                                    width: parent.width
                                    visible: text !== ""
                                    text: entry.modelData.note
                                    font.pixelSize: Theme.caption
                                    color: Theme.secondary
                                    wrapMode: Text.Wrap
                                }
                            }
                        }
                    }
                }
            }
        }
    }
}
