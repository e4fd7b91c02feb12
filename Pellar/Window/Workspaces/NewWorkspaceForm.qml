import QtQuick
import Pellar.Kit
import Pellar.Shared

// Makes a workspace and enters it.
FormPanel {
    id: form

    required property WorkspaceSwitch workspaces
    property string chosen: "house.fill"

    signal done()

    title: "Create Workspace"
    symbol: "square.stack.3d.up.fill"
    action: "Create Workspace"
    canAct: workspaces.handle(naming.text) !== "" && !making.isAwaited
    trouble: making.trouble
    onAct: workspaces.create(naming.text, chosen, making)

    Outcome { id: making; onCame: form.done() }

    FormField {
        title: "Name"
        WorkspaceNameField { id: naming; symbol: form.chosen; onAccepted: if (form.canAct) form.act() }
    }
    FormField {
        title: "Symbol"
        WorkspaceSymbolGrid { columns: 8; symbols: form.workspaces.symbols; chosen: form.chosen; onChose: symbol => form.chosen = symbol }
    }
}
