import QtQuick
import Pellar.Kit
import Pellar.Shared
import Pellar.Themes

// Somebody who can be put on a project. Once picked, they can be given a part there.
Column {
    id: row

    required property var candidate
    property bool startsKind // the first of its kind has a heading
    property bool isPicked
    property string part
    readonly property string kind: ["Agent", "Human", "Team"][candidate.kind]

    signal pick()
    signal named(string part)

    Words {
        visible: row.startsKind
        leftPadding: 10
        topPadding: 10
        bottomPadding: 2
        text: (row.kind + "s").toUpperCase()
        font { pixelSize: 10; weight: Font.DemiBold; letterSpacing: 0.8 }
        color: Theme.secondary
    }
    Rectangle {
        width: parent.width
        height: column.height
        radius: 8
        color: Qt.alpha(Theme.accent, row.isPicked ? 0.12 : button.isUnderPointer ? 0.07 : 0)

        Column {
            id: column
            width: parent.width
            bottomPadding: row.isPicked ? 8 : 0

            Press {
                id: button
                width: parent.width
                corner: 8
                text: row.kind + " " + row.candidate.name
                spokenRole: Accessible.CheckBox
                Accessible.description: row.isPicked ? "Selected" : "Not selected"
                onClicked: row.pick()
                contentItem: Item {
                    implicitHeight: 38
                    Symbol {
                        id: tick
                        x: 10
                        anchors.verticalCenter: parent.verticalCenter
                        name: row.isPicked ? "checkmark.circle.fill" : "circle"
                        size: 15
                        color: row.isPicked ? Theme.accentInk : Theme.tertiary
                    }
                    Loader {
                        id: picture
                        x: 35
                        anchors.verticalCenter: parent.verticalCenter
                        sourceComponent: row.kind === "Team" ? team : somebody
                    }
                    Words {
                        id: name
                        anchors { left: picture.right; leftMargin: 10; verticalCenter: parent.verticalCenter }
                        width: Math.min(implicitWidth, parent.width - x - (handle.implicitWidth + 10) - (detail.width + 22))
                        text: row.candidate.name
                        font.weight: Font.Medium
                    }
                    Words {
                        id: handle
                        anchors { left: name.right; leftMargin: 10; verticalCenter: parent.verticalCenter }
                        text: "@" + row.candidate.handle
                        font.pixelSize: Theme.caption
                        color: Theme.tertiary
                    }
                    Words {
                        id: detail
                        anchors { right: parent.right; rightMargin: 10; verticalCenter: parent.verticalCenter }
                        width: Math.min(implicitWidth, 220, parent.width / 3)
                        text: row.candidate.detail
                        font.pixelSize: Theme.caption
                        color: Theme.secondary
                    }
                }
            }
            Field {
                x: 71
                width: parent.width - 81
                visible: row.isPicked
                placeholderText: row.candidate.name + "'s part on the project (optional)"
                text: row.part
                onTextEdited: row.named(text)
            }
        }
    }

    Component { id: team; TeamPicture { team: row.candidate; side: 26 } }
    Component { id: somebody; PersonPicture { person: row.candidate; side: 26 } }
}
