import QtQuick
import Pellar.Activity
import Pellar.Kit
import Pellar.Shared
import Pellar.Themes

// The chats that are in use, and the routines of the workspace. Whoever comes back finds the list of routines; a form that was
// left half filled in is there when it is opened again.
Item {
    id: panel

    required property string page // "Active" or "Routines"
    required property bool isShown
    required property ActiveChats chats
    property date now: new Date()

    signal asked(var summon)

    function refresh() {
        Date.timeZoneUpdated() // the form's times are the computer's, which may have travelled
        now = new Date()
        editing.leave()
        desk.refresh()
        chats.refresh()
    }

    clip: true
    onIsShownChanged: if (isShown) refresh()
    Component.onCompleted: if (isShown) refresh()

    Timer { interval: 20000; repeat: true; running: panel.isShown; onTriggered: panel.now = new Date() }
    RoutineDesk { id: desk; workspace: Surroundings.boundWorkspace; now: panel.now }
    RoutineEditor { id: editing; workspace: Surroundings.boundWorkspace; now: panel.now }

    Resident {
        isShown: panel.page !== "Routines"
        ActiveChatsPage {
            anchors.fill: parent
            active: panel.chats
            now: panel.now
            onOpened: chat => panel.asked(Summons.chat(chat.place, chat.title))
        }
    }
    Resident {
        isShown: panel.page === "Routines"
        SlidPage {
            at: 0
            shown: editing.isOpen ? 1 : 0
            RoutineList { anchors.fill: parent; desk: desk; onWantsNew: editing.add(); onEdited: routine => editing.change(routine) }
        }
        SlidPage {
            at: 1
            shown: editing.isOpen ? 1 : 0
            Loader { anchors.fill: parent; active: parent.visible; sourceComponent: form }
        }
    }
    Component { id: form; RoutineForm { editor: editing } }
}
