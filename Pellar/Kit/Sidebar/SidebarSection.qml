import QtQuick
import Pellar.Themes

// A part of a side page that can be folded. Its one child is there only while it is open. The page keeps the titles of the folded:
//   SidebarSection { title: "Agents"; closed: page.closed; onFolded: titles => page.closed = titles; Column { … } }
Column {
    id: section

    property string title
    property var closed: []
    readonly property bool isOpen: !closed.includes(title)
    default property Component content

    property bool isMoving

    signal folded(var closed)

    width: parent ? parent.width : implicitWidth
    spacing: 6

    Press {
        id: header
        width: parent.width
        text: section.title.toUpperCase()
        help: (section.isOpen ? "Hide " : "Show ") + section.title
        Accessible.name: section.title
        Accessible.description: section.isOpen ? "Open" : "Closed"
        onClicked: {
            section.isMoving = true
            section.folded(section.isOpen ? section.closed.concat(section.title) : section.closed.filter(title => title !== section.title))
        }
        contentItem: Item {
            implicitHeight: words.implicitHeight + 8
            Words {
                id: words
                anchors { left: parent.left; leftMargin: 10; right: chevron.left; rightMargin: 6; verticalCenter: parent.verticalCenter }
                text: header.text
                font { pixelSize: 10; weight: Font.Bold; letterSpacing: 1.1 }
                color: Qt.alpha(Theme.ink, 0.8)
            }
            Symbol {
                id: chevron
                anchors { right: parent.right; rightMargin: 8; verticalCenter: parent.verticalCenter }
                name: "chevron.right"
                size: 9
                weight: Font.Bold
                color: Theme.secondary
                rotation: section.isOpen ? 90 : 0
                Behavior on rotation { Spring { response: Motion.selection } }
            }
        }
        background: Rectangle { radius: 6; color: Theme.primary(header.isUnderPointer ? 0.05 : 0) }
    }
    Loader {
        width: parent.width
        height: section.isOpen && item ? item.implicitHeight : 0
        active: section.isOpen || height > 0
        visible: active // an open one also while there is nothing in it, or it wouldn't hear of what comes
        clip: section.isMoving
        opacity: section.isOpen ? 1 : 0
        sourceComponent: section.content
        Behavior on height {
            enabled: section.isMoving
            Spring { response: Motion.selection; onRunningChanged: if (!running) section.isMoving = false }
        }
        Behavior on opacity { Spring { response: Motion.selection } }
    }
}
