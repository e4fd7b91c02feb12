import QtQuick
import Pellar.Kit
import Pellar.Made

// The ways to pass a made file on.
PopMenu {
    required property MadeFileActions actions

    PopMenuItem { text: "Send by Mail"; symbol: "envelope"; onTriggered: actions.mail() }
    PopMenuItem { text: "Open With…"; symbol: "arrow.up.forward.square"; onTriggered: actions.openWith() }
}
