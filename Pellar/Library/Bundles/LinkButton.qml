import QtQuick
import Pellar.Kit
import Pellar.Themes

// An address that opens.
Press {
    id: link

    corner: 3
    spokenRole: Accessible.Link
    HoverHandler { cursorShape: Qt.PointingHandCursor }
    contentItem: Words {
        text: link.text
        elide: Text.ElideMiddle
        color: Theme.accentInk
        font.underline: link.isUnderPointer
    }
}
