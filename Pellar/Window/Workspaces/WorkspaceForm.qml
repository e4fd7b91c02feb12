import QtQuick
import Pellar.Kit
import Pellar.Shared
import Pellar.Themes

// Changes the name and the symbol of a workspace.
Column {
    id: form

    required property WorkspaceSwitch workspaces
    required property var workspace
    property string chosen: workspace.symbol || "house.fill"
    readonly property bool canSave: workspaces.handle(naming.text) !== "" && !saving.isAwaited

    signal closed()

    function save() {
        if (canSave)
            workspaces.change(workspace, naming.text, chosen, saving)
    }

    padding: 16
    spacing: 12

    Outcome { id: saving; onCame: form.closed() }
    KeyAnswer { key: Qt.Key_Escape; onPressed: form.closed() }

    Words { text: "Edit Workspace"; font.weight: Font.DemiBold }
    WorkspaceNameField {
        id: naming
        width: form.width - 32
        symbol: form.chosen
        text: form.workspace.name
        onAccepted: form.save()
    }
    Words { text: "SYMBOL"; font { pixelSize: 10; weight: Font.DemiBold; letterSpacing: 0.9 } color: Theme.secondary }
    WorkspaceSymbolGrid {
        width: form.width - 32
        columns: 6
        symbols: form.workspaces.symbols
        chosen: form.chosen
        onChose: symbol => form.chosen = symbol
    }
    Trouble { width: form.width - 32; text: saving.trouble; color: Theme.red }
    Item {
        width: form.width - 32
        height: buttons.height
        Row {
            id: buttons
            anchors.right: parent.right
            spacing: 8
            PushButton { text: "Cancel"; onClicked: form.closed() }
            PushButton {
                text: "Save"
                isProminent: true
                enabled: form.canSave
                onClicked: form.save()
                KeyAnswer { key: Qt.Key_Return; onPressed: form.save() }
            }
        }
    }
}
