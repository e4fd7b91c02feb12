import QtQuick
import Pellar.Kit
import Pellar.Themes

// What opens over a page: a sheet, a question and a menu.
Item {
    width: 1190
    height: 740

    ThemeBackground { anchors.fill: parent; isBehindChat: true }
    SidebarSurface { x: 16; y: 16; width: 250; height: 700 }

    WindowSheet {
        isPresented: true
        panel: FormPanel {
            title: "New Team"; symbol: "person.3"; action: "Create"; canAct: false
            FormField { title: "Name"; Field { width: parent.width; placeholderText: "Name" } }
        }
    }
    Question {
        x: 820; y: 60; modal: false; dim: false
        title: "Approve by default?"; words: "Agents in this workspace will do whatever no rule holds back."; action: "Approve"
        Component.onCompleted: Qt.callLater(open)
    }
    PopMenu {
        x: 840; y: 420
        PopMenuItem { text: "Open"; symbol: "folder" }
        PopMenuItem { text: "Rename…"; enabled: false }
        PopMenuItem { text: "Shown"; checkable: true; checked: true }
        PopMenuLine { }
        PopMenuItem { text: "Delete"; isDestructive: true }
        Component.onCompleted: Qt.callLater(open)
    }
}
