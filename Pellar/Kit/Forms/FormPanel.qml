import QtQuick
import QtQuick.Layouts
import Pellar.Kit
import Pellar.Themes

// The frame of a small form: what is put into it are its fields. Escape cancels and Return acts, also from within a field.
// In a low window the fields scroll, so that the buttons stay in sight.
SidebarSurface {
    id: panel

    property string title
    property string symbol
    property string action
    property bool canAct: true
    property string trouble
    readonly property real room: Window.window ? Window.height - 24 : Infinity
    default property alias fields: fields.data

    signal cancel()
    signal act()

    radius: 14
    implicitWidth: 420
    implicitHeight: column.implicitHeight
    width: implicitWidth
    height: implicitHeight
    Accessible.role: Accessible.Dialog
    Accessible.name: title

    // What can't act keeps the Return key too, or a panel below would act.
    KeyAnswer { key: Qt.Key_Return; onPressed: if (panel.canAct) panel.act() }

    Column {
        id: column
        width: parent.width

        RowLayout {
            width: parent.width
            height: 48
            spacing: 9
            Symbol { Layout.leftMargin: 18; name: panel.symbol; color: Theme.secondary }
            Words { Layout.fillWidth: true; text: panel.title; font { pixelSize: 15; weight: Font.DemiBold } }
            PanelCloseButton { Layout.rightMargin: 14; onClicked: panel.cancel() }
        }
        Rectangle { width: parent.width; height: 1; color: Theme.primary(0.14) }
        ScrollArea {
            width: parent.width
            height: Math.min(implicitHeight, Math.max(80, panel.room - y - foot.height))
            clip: implicitHeight > height
            Column { id: fields; x: 18; width: parent.width - 36; topPadding: 18; spacing: 14 }
        }
        Column {
            id: foot
            x: 18
            width: parent.width - 36
            topPadding: 14
            bottomPadding: 18
            spacing: 14

            Trouble { text: panel.trouble; color: Theme.red }
            Row {
                anchors.right: parent.right
                topPadding: 12
                spacing: 8
                PushButton { text: "Cancel"; isLarge: true; onClicked: panel.cancel() }
                PushButton {
                    text: panel.action
                    isLarge: true
                    isProminent: true
                    enabled: panel.canAct
                    onClicked: panel.act()
                }
            }
        }
    }
}
