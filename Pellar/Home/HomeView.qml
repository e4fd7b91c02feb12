import QtQuick
import Pellar.Chat
import Pellar.Home
import Pellar.Kit
import Pellar.Themes

// The home page: it greets the user, and asks what is to be done.
Item {
    id: page

    readonly property real grown: Math.max(0, box.smallHeight - box.emptyHeight)
    // The mascot gives way to a low window, to starts one below the other, and to a long request.
    readonly property real art: Math.max(180, Math.min(360, width - 64, 1.5 * (height - 420 - grown - (tiles.height - 92))))
    readonly property real dock: 28 // what the dock needs of the room below the box, beside the padding there

    signal wantsAgent()
    signal wantsProject()
    signal wantsChat(string text, var files)
    signal grew(bool isTall)

    QuickStart { id: starts; page: "home" }

    Flickable {
        id: area
        anchors.fill: parent
        contentWidth: width
        contentHeight: Math.max(height, column.height + page.dock)
        interactive: contentHeight > height
        clip: interactive
        boundsBehavior: Flickable.StopAtBounds
        onContentHeightChanged: showBox()
        onHeightChanged: showBox()

        function showBox() {
            contentY = Math.max(0, contentHeight - height)
        }

        Column {
            id: column
            anchors.horizontalCenter: parent.horizontalCenter
            y: Math.max(0, Math.min((area.height - height) / 2, area.height - height - page.dock))
            width: parent.width - 48
            topPadding: 24
            bottomPadding: 36

            Column {
                width: parent.width
                opacity: box.expansion ? 0 : 1
                visible: opacity > 0
                enabled: !box.expansion
                transform: Translate {
                    y: box.expansion && !Motion.isReduced ? -area.height / 2 : 0
                    Behavior on y { Spring { response: Motion.content } }
                }
                Behavior on opacity { Spring { response: Motion.content } }

                Column {
                    anchors.horizontalCenter: parent.horizontalCenter
                    spacing: 4
                    Accessible.role: Accessible.Heading
                    Accessible.name: "Hello. I’m Pellar."
                    Words { anchors.horizontalCenter: parent.horizontalCenter; text: "Hello."; font { pixelSize: 31; weight: Font.DemiBold } }
                    Row {
                        anchors.horizontalCenter: parent.horizontalCenter
                        Words { text: "I’m "; font { pixelSize: 52; weight: Font.Bold } }
                        GlowingWords {
                            text: "Pellar."
                            font { family: Qt.application.font.family; pixelSize: 52; weight: Font.Bold }
                            runsDown: true
                            color: Theme.headline.top
                            middle: Theme.headline.bottom
                            shadow: Theme.isLight ? "transparent" : Qt.alpha(Theme.headline.bottom, 0.35)
                            shadowRadius: 14
                        }
                    }
                }
                Item { width: 1; height: 16 }
                Item {
                    anchors.horizontalCenter: parent.horizontalCenter
                    width: page.art
                    height: page.art * 2 / 3
                    Accessible.ignored: true
                    MascotLight {
                        readonly property real pool: page.art * 0.8
                        anchors { horizontalCenter: parent.horizontalCenter; bottom: parent.bottom; bottomMargin: parent.height * 0.91 * 0.035 - height / 2 }
                        width: pool * 1.24
                        height: pool * 0.38
                        theme: Surroundings.theme
                    }
                    Artwork {
                        anchors { bottom: parent.bottom; horizontalCenter: parent.horizontalCenter }
                        height: parent.height * 0.91
                        width: height * 200 / 220
                        fits: true
                        name: "Shared/Mascot"
                        theme: Surroundings.theme
                    }
                }
                Item { width: 1; height: 28 }
                Grid {
                    id: tiles
                    anchors.horizontalCenter: parent.horizontalCenter
                    readonly property bool isWide: page.width - 48 >= 480
                    readonly property real tile: isWide ? (Math.min(600, page.width - 48) - 16) / 2 : Math.min(600, page.width - 48)
                    columns: isWide ? 2 : 1
                    columnSpacing: 16
                    rowSpacing: 12
                    HomeStart { width: parent.tile; text: "Create Agent"; symbol: "person.crop.circle.badge.plus"; onClicked: page.wantsAgent() }
                    HomeStart { width: parent.tile; text: "Create Project"; symbol: "folder.badge.plus"; onClicked: page.wantsProject() }
                }
                Item { width: 1; height: 24 }
            }
            ChatBox {
                id: box
                anchors.horizontalCenter: parent.horizontalCenter
                width: Math.min(600, parent.width)
                placeholder: "Type a work request"
                lines: 5
                room: page.height - 104
                draft: starts.draft
                commands: starts.commands
                onGrew: isTall => page.grew(isTall)
                onSend: (text, files) => page.wantsChat(text, files)
            }
        }
    }
}
