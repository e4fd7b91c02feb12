import QtQuick
import Pellar.Kit
import Pellar.Shared
import Pellar.Themes

// All workspaces: the user enters one, changes or deletes one, or begins a new one.
Item {
    id: panel

    required property WorkspaceSwitch workspaces
    property var edited // the one that is being changed
    property string asking // the handle of the one that may be deleted

    signal closed()
    signal wantsNew()

    implicitWidth: 270
    implicitHeight: edited ? form.height : list.height
    width: implicitWidth
    height: implicitHeight
    Component.onCompleted: workspaces.refresh()
    Component.onDestruction: workspaces.forgetTrouble()

    Loader {
        id: form
        active: panel.edited !== undefined
        sourceComponent: WorkspaceForm {
            width: panel.width
            workspaces: panel.workspaces
            workspace: panel.edited
            onClosed: panel.edited = undefined
        }
    }
    Column {
        id: list
        width: parent.width
        visible: !panel.edited
        KeyboardMemory { page: list; isOn: list.visible }

        Words {
            leftPadding: 16
            topPadding: 14
            bottomPadding: 6
            text: "WORKSPACES"
            font { pixelSize: 10; weight: Font.DemiBold; letterSpacing: 0.9 }
            color: Theme.secondary
        }
        ScrollArea {
            x: 8
            width: parent.width - 16
            height: Math.min(implicitHeight, 280)
            RowColumn {
                width: parent.width
                topPadding: 3 // for the ring around the first row
                bottomPadding: 3
                spacing: 2
                Repeater {
                    model: panel.workspaces.all
                    delegate: WorkspaceRow {
                        required property var row
                        workspace: row
                        isCurrent: row.handle === panel.workspaces.current.handle
                        isAsking: row.handle === panel.asking
                        isLeaving: panel.workspaces.leaving.includes(row.handle)
                        onOpened: {
                            panel.workspaces.makeCurrent(row)
                            panel.closed()
                        }
                        onEdited: panel.edited = row
                        onAsked: isAsking => panel.asking = isAsking ? row.handle : ""
                        onDeleted: {
                            panel.asking = ""
                            fresh.forceActiveFocus(Qt.TabFocusReason) // the row goes
                            panel.workspaces.remove(row)
                        }
                    }
                }
            }
        }
        Trouble { x: 16; width: parent.width - 32; topPadding: 6; text: panel.workspaces.trouble; color: Theme.red }
        Item { width: 1; height: 8 }
        Rectangle { width: parent.width; height: 1; color: Theme.primary(0.14) }
        Press {
            id: fresh
            x: 8
            width: parent.width - 16
            topPadding: 6
            bottomPadding: 6
            corner: 8
            text: "New Workspace…"
            onClicked: {
                panel.closed()
                panel.wantsNew()
            }
            contentItem: Rectangle {
                implicitHeight: 36
                radius: 8
                color: Qt.alpha(Theme.accent, fresh.isUnderPointer ? 0.12 : 0)
                Symbol {
                    x: 8
                    width: 20
                    anchors.verticalCenter: parent.verticalCenter
                    name: "plus"
                    size: 12
                    weight: Font.Medium
                    color: Theme.primary(0.6)
                }
                Words { x: 38; anchors.verticalCenter: parent.verticalCenter; text: fresh.text }
            }
        }
    }
}
