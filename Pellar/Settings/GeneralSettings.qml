import QtQuick
import Pellar.Kit
import Pellar.Markdown
import Pellar.Settings
import Pellar.Shared
import Pellar.Themes

// Which program runs, and how to end it, to start it again, or to begin from nothing.
Column {
    id: page

    property bool isConfirmingReset

    spacing: 10

    RunningProgram { id: program }
    Outcome { id: starting }

    SelectableText {
        width: parent.width
        textFormat: TextEdit.RichText
        text: "<p style='font-size: %1px; font-weight: 500; margin: 0 0 3px 0'>%2</p><p style='font-size: %3px; color: %4; margin: 0'>%5</p>"
            .arg(Theme.callout).arg(page.escaped(program.version)).arg(Theme.caption).arg(Theme.secondary)
            .arg(page.escaped(program.origin).replace("\n", "<br>"))
    }
    Rule { }
    SettingNote { font.pixelSize: Theme.callout; text: program.staying }
    Flow {
        width: parent.width
        spacing: 8
        PushButton { text: "Quit Pellar"; onClicked: program.quit() }
        PushButton { text: "Reload Pellar"; enabled: !starting.isAwaited; onClicked: program.restart(false, starting) }
    }
    Trouble { text: starting.trouble; color: Theme.red }
    SettingNote { text: "Reload starts Pellar again, as it is: nothing is removed." }
    Rule { }
    Loader {
        id: reset
        width: parent.width
        sourceComponent: page.isConfirmingReset ? confirmation : offer
    }

    // The keyboard stays here, or it would come to the button that quits.
    function ask(isAsked: bool, keeps: bool) {
        isConfirmingReset = isAsked
        if (keeps)
            reset.item.harmless.forceActiveFocus(Qt.TabFocusReason)
    }
    function escaped(text: string): string {
        return text.replace(/&/g, "&amp;").replace(/</g, "&lt;")
    }

    Component {
        id: offer
        Column {
            readonly property alias harmless: begin
            spacing: 10
            PushButton { id: begin; text: "Reset Everything…"; onClicked: page.ask(true, visualFocus) }
            SettingNote { text: "For testing: Pellar as it is when first installed, with nothing of yours in it." }
        }
    }
    Component {
        id: confirmation
        Column {
            readonly property alias harmless: cancel
            spacing: 10
            SettingNote { text: "Reset everything?"; font { pixelSize: Theme.callout; weight: Font.Medium } color: Theme.ink }
            SettingNote {
                font.pixelSize: Theme.callout
                text: "This removes everything Pellar has: every workspace, with its agents, teams, people, projects, chats, memory and everything made; your rules and work folders; the AI models and the API keys; and Pellar's settings. Pellar then starts again as it does when first installed."
            }
            SettingNote {
                text: "The data goes to the Trash, so it can be put back from there until the Trash is emptied; the API keys are removed for good. Folders of your own that Pellar worked in aren't touched. The command line shares this data, and loses it too."
            }
            Flow {
                width: parent.width
                spacing: 8
                PushButton {
                    text: "Reset and Restart"
                    isDestructive: true
                    enabled: !starting.isAwaited
                    onClicked: program.restart(true, starting)
                }
                PushButton { id: cancel; text: "Cancel"; onClicked: page.ask(false, visualFocus) }
            }
        }
    }
    component Rule: Item {
        width: parent.width
        height: 17
        Rectangle { y: 8; width: parent.width; height: 1; color: Theme.primary(0.14) }
    }
}
