import QtQuick
import Pellar.Kit
import Pellar.Themes

// One of several pages that share a place. While another is shown it stays as it is, but neither mouse nor keyboard reaches it, and
// it isn't drawn. The keyboard goes along from page to page, and back to where it was.
//   Resident { isShown: panel.page === "archive"; Archive { anchors.fill: parent } }
Item {
    id: page

    property bool isShown
    property int response: Motion.small

    anchors.fill: parent
    enabled: isShown
    opacity: isShown ? 1 : 0
    visible: opacity > 0
    Behavior on opacity { Fade { response: page.response } }

    KeyboardMemory { page: page; isOn: page.isShown && page.visible }
}
