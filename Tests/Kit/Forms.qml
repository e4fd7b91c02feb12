import QtQuick
import Pellar.Kit

// A form, and over it a sheet with another one.
Item {
    id: page

    property var heard: []
    property bool isSheetOpen
    property bool canAct: true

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
        panel: FormPanel {
            title: "Above"
            action: "Add"
            canAct: false
            onCancel: page.heard = page.heard.concat("cancel above")
        }
    }
}
