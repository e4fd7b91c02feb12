import QtQuick
import QtQuick.Templates as T
import Pellar.Kit
import Pellar.MenuBar
import Pellar.Shared
import Pellar.Themes

// The pictures of the workspace's agents, humans or teams. Whose each is stands beside it while the pointer rests there.
Item {
    id: page

    required property PanelState models
    property int kind
    readonly property var kinds: [
        { title: "Agents", symbol: "person.badge.gearshape.fill", nothing: "No agents yet", list: models.agents.agents, summon: Summons.agent },
        { title: "Humans", symbol: "person.fill", nothing: "No humans yet", list: models.people.people, summon: Summons.person },
        { title: "Teams", symbol: "person.3.fill", nothing: "No teams yet", list: models.teams.teams, summon: Summons.team }
    ]
    readonly property bool isActive: Window.active

    signal asked(var summon)

    onIsActiveChanged: label.over = null

    function refresh() {
        models.agents.refresh()
        models.people.refresh()
        models.teams.refresh()
    }

    GridView {
        id: grid
        // Each cell has half of the room between pictures on all of its sides.
        anchors { top: parent.top; bottom: parent.bottom; left: parent.left; right: buttons.left; leftMargin: 9 }
        topMargin: 9
        bottomMargin: 9
        cellWidth: 73
        cellHeight: 73
        clip: true
        boundsBehavior: Flickable.StopAtBounds
        T.ScrollBar.vertical: ScrollBar { }
        model: page.kinds[page.kind].list
        delegate: Item {
            id: cell
            required property var modelData // an Agent, a Person or a Team
            width: 73
            height: 73
            Press {
                id: tile
                readonly property bool isPointedAt: hovered || visualFocus
                anchors.centerIn: parent
                corner: 14
                text: cell.modelData.name
                Accessible.name: text + ", @" + cell.modelData.handle
                onIsPointedAtChanged: label.point(tile, isPointedAt, text, "@" + cell.modelData.handle)
                onClicked: {
                    label.over = null
                    page.asked(page.kinds[page.kind].summon(cell.modelData.handle))
                }
                scale: label.over === tile ? 1.04 : 1
                Behavior on scale { Spring { response: Motion.small } }
                contentItem: Loader {
                    sourceComponent: [agent, person, team][page.kind]
                    Component { id: agent; AgentPicture { agent: cell.modelData; side: 63; corner: 14 } }
                    Component { id: person; PersonPicture { person: cell.modelData; side: 63; corner: 14 } }
                    Component { id: team; TeamPicture { team: cell.modelData; side: 63; corner: 14 } }
                }
                Rectangle {
                    anchors.fill: parent
                    radius: 14
                    color: "transparent"
                    border { width: 2; color: Qt.rgba(1, 1, 1, 0.75) }
                    opacity: label.over === tile ? 1 : 0
                    Behavior on opacity { Fade { response: Motion.small } }
                }
            }
        }
        onContentYChanged: label.follow()
        FingerDrag { }
        RowKeys { view: grid }
    }
    Words {
        anchors.centerIn: grid
        visible: grid.count === 0 && page.models.agents.isRead
        text: page.kinds[page.kind].nothing
        font.pixelSize: Theme.callout
        color: Theme.tertiary
    }
    Column {
        id: buttons
        anchors { right: parent.right; rightMargin: 12 }
        topPadding: 14
        spacing: 8
        Repeater {
            model: page.kinds.length
            delegate: Press {
                id: button
                required property int index
                readonly property bool isPointedAt: hovered || visualFocus
                corner: 10
                text: page.kinds[index].title
                isChosen: index === page.kind
                onIsPointedAtChanged: label.point(button, isPointedAt, text, "")
                onClicked: page.kind = index
                contentItem: Item {
                    implicitWidth: 36
                    implicitHeight: 36
                    Symbol {
                        anchors.centerIn: parent
                        name: page.kinds[button.index].symbol
                        size: 14
                        weight: Font.Medium
                        color: Theme.primary(button.isChosen ? 0.95 : 0.6)
                    }
                }
                background: Rectangle {
                    radius: 10
                    color: button.isChosen ? Qt.alpha(Theme.accent, Theme.isLight ? 0.22 : 0.42) : Theme.primary(button.isUnderPointer ? 0.14 : 0.07)
                    Behavior on color { Fade { response: Motion.small } }
                }
            }
        }
    }

    // Below or above a picture, and to the left of a button.
    CardSurface {
        id: label

        property Item over
        property rect place // of that
        property string name
        property string handle // empty for a button

        function point(item: Item, isOver: bool, name: string, handle: string) {
            if (!isOver) {
                if (over === item)
                    over = null
                return
            }
            label.name = name
            label.handle = handle
            over = item
            follow()
        }
        function follow() {
            if (over)
                place = over.mapToItem(page, 0, 0, over.width, over.height)
        }

        x: Math.max(6, Math.min(handle === "" ? place.left - 6 - width : place.left + (place.width - width) / 2, page.width - width - 6))
        y: handle === "" ? place.top + (place.height - height) / 2
            : place.bottom + 6 + height > page.height - 6 ? place.top - 6 - height : place.bottom + 6
        width: Math.min(Math.max(whose.implicitWidth, mention.implicitWidth) + 18, page.width - 12)
        height: words.height + 10
        radius: 7
        line: Theme.primary(0.14)
        shadow: Qt.rgba(0, 0, 0, 0.25)
        shadowRadius: 6
        shadowY: 2
        visible: over !== null
        Accessible.ignored: true

        Column {
            id: words
            x: 9
            y: 5
            width: parent.width - 18
            spacing: 1
            Words { id: whose; width: parent.width; horizontalAlignment: Text.AlignHCenter; text: label.name; font { pixelSize: 12; weight: Font.Medium } }
            Words {
                id: mention
                width: parent.width
                visible: text !== ""
                horizontalAlignment: Text.AlignHCenter
                text: label.handle
                font.pixelSize: 11
                color: Theme.secondary
            }
        }
    }
}
