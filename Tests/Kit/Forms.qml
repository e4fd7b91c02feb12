import QtQuick
import Pellar.Kit

// A form, and over it a sheet with another one.
Item {
    id: page

    property var heard: []
    property bool isSheetOpen
    property bool canAct: true
    property bool canAdd

    TapHandler { acceptedButtons: Qt.AllButtons; onTapped: page.heard = page.heard.concat("pressed below") }
    FormPanel {
        title: "Below"
        action: "Save"
        canAct: page.canAct
        onCancel: page.heard = page.heard.concat("cancel below")
        onAct: page.heard = page.heard.concat("act below")
        FormField { title: "Name"; Field { name: "Name" } }
        FormField { title: "About"; TextBox { name: "About" } }
        Chooser { name: "Number"; options: Array.from({ length: 40 }, (_, at) => at); chosen: 3; onChose: option => page.heard = page.heard.concat(option) }
    }
    WindowSheet {
        isPresented: page.isSheetOpen
        onDismissed: page.heard = page.heard.concat("dismissed")
        panel: FormPanel {
            title: "Above"
            action: "Add"
            canAct: page.canAdd
            onCancel: page.heard = page.heard.concat("cancel above")
            onAct: {
                page.heard = page.heard.concat("act above")
                page.isSheetOpen = false
            }
        }
    }
    Question {
        id: sure
        objectName: "sure"
        title: "Sure?"
        action: "Do it"
        onAgreed: page.heard = page.heard.concat("agreed")
    }
    function ask() { sure.open() }
}
