import QtQuick
import Pellar.Kit
import Pellar.Window

// One of the forms that lie over the window. A form that was left by a click beside it is there again as it was; only its own buttons
// end it.
WindowSheet {
    id: sheet

    required property WorkspaceState window
    required property int kind // of WorkspaceState.Sheet

    function end() {
        window.sheet = WorkspaceState.None
        drop()
    }

    isKept: true
    isPresented: window.sheet === kind
    onDismissed: window.sheet = WorkspaceState.None
}
