import QtQuick
import Pellar.Kit
import Pellar.Settings
import Pellar.Shared
import Pellar.Themes

// What agents of one workspace may do unasked.
Column {
    id: page

    required property var workspace
    readonly property bool isActive: Window.active
    readonly property var modes: ({
        ask: { title: "Ask", words: "Agents ask before doing anything no rule allows, but for plain work on files in Pellar's own folders (a creation's, a workspace's)." },
        bypass: { title: "Approve by Default", words: "Agents do what no rule holds back without asking. What's asked about first (deleting, sending, installing, spending) still asks, and what's never allowed is still refused." },
        dontAsk: { title: "Refuse", words: "Agents are refused whatever no rule allows, without your being asked." }
    })

    spacing: 22
    onIsActiveChanged: if (isActive) desk.refresh()

    PermissionDesk { id: desk; workspace: page.workspace }

    Trouble { visible: !desk.isRead && text !== ""; text: desk.trouble; font.pixelSize: Theme.callout; color: Theme.red }

    Section {
        title: "Mode"
        words: "What happens when an agent wants to do something no rule covers."
        Chooser {
            width: Math.min(240, parent.width)
            name: "Mode"
            listWidth: 240
            options: ["ask", "bypass", "dontAsk"]
            title: mode => page.modes[mode].title
            chosen: desk.mode
            onChose: mode => {
                if (mode === desk.mode)
                    return
                if (desk.needsConfirming(mode))
                    sure.open()
                else
                    desk.setMode(mode, modeChange)
            }
        }
        SettingNote { font.pixelSize: Theme.callout; text: page.modes[desk.mode].words }
        SettingNote {
            visible: desk.lacksSandbox
            text: "Commands run without a sandbox here: install bubblewrap, or allow user namespaces."
        }
        Trouble { text: modeChange.trouble; color: Theme.red }
        Outcome { id: modeChange }
        Question {
            id: sure
            title: "Approve by default?"
            words: "Agents in this workspace will do whatever no rule holds back without asking you first. Deleting, sending, installing and spending are still asked about, and what's on the Never list is still refused."
            action: "Approve by Default"
            onAgreed: desk.setMode("bypass", modeChange)
        }
    }
    Section {
        title: "Rules"
        words: "A rule names a tool, alone or with what it covers in brackets: Terminal(git status*), Read(~/Taxes/**)."
        PermissionRules { width: parent.width; desk: desk }
    }
    Section {
        title: "Work Folders"
        words: "Where agents work as if at home: reading and tidying files there isn't asked about. Name the folders your work is kept in."
        PermissionBox {
            PermissionRow { words: desk.ownFolder; symbol: "lock.fill"; note: "The workspace's own" }
            ListView {
                id: folders
                width: parent.width
                height: contentHeight
                interactive: false
                model: TextRows { texts: desk.folders }
                delegate: PermissionRow {
                    required property var row
                    words: row.text
                    symbol: "folder"
                    removal: "Remove this folder"
                    onRemoved: desk.removeFolder(row.text, folderChange)
                }
                RowStop { view: folders }
            }
        }
        PanelTextButton { text: "Add Folder…"; onClicked: desk.chooseFolder(page, folderChange) }
        Trouble { text: folderChange.trouble; color: Theme.red }
        Outcome { id: folderChange }
    }
    SettingNote {
        visible: desk.isRead
        color: Theme.tertiary
        text: "Each workspace has its own permissions. A change applies to chats begun from now on: one that's open keeps what it began with."
    }
    Rectangle { visible: desk.isRead; width: parent.width; height: 1; color: Theme.primary(0.14) }
    Section {
        title: "Model Backups"
        words: "When a default model can't be used (its key has stopped working, or its provider can't be reached), another model you've added of the same kind and quality can stand in for it. You're asked first in a chat; a routine uses it without asking."
        Toggle { text: "Allow Model Backups"; checked: backups.isOn; onToggled: backups.isOn = checked }
        SettingNote {
            text: (backups.isOn ? "" : "Turned off, nothing stands in for a model that stops working, and a default changes only when you change it. ")
                + "This applies in every workspace."
        }
        PreferenceFlag { id: backups; key: "allowsModelBackups"; otherwise: true }
    }

    component Section: Column {
        property alias title: heading.text
        property alias words: about.text
        width: parent.width
        spacing: 8
        visible: desk.isRead
        Words { id: heading; font.weight: Font.DemiBold; Accessible.role: Accessible.Heading; Accessible.name: text }
        SettingNote { id: about }
    }
}
