import QtQuick
import QtQuick.Layouts
import Pellar.Kit
import Pellar.Library
import Pellar.Shared
import Pellar.Themes

// Takes something that a connector needs and nobody may read. What was typed goes from here as soon as it is kept.
Column {
    id: row

    required property string server
    required property var secret
    required property PluginRoster plugins

    function keep() {
        if (entry.text.trim() !== "")
            plugins.keep(entry.text, secret.name, server, keeping)
    }

    spacing: 4
    Outcome { id: keeping; onCame: entry.clear() }

    Words { width: parent.width; text: row.secret.name; font { pixelSize: 14; weight: Font.DemiBold } wrapMode: Text.WrapAnywhere }
    Words { width: parent.width; visible: text !== ""; text: row.secret.about; font.pixelSize: Theme.caption; color: Theme.secondary; wrapMode: Text.Wrap }
    RowLayout {
        width: parent.width
        spacing: 8
        Field {
            id: entry
            Layout.fillWidth: true
            name: row.secret.name
            echoMode: TextInput.Password
            placeholderText: row.secret.isKept ? "It's kept. Paste another to replace it" : "Paste it"
            enabled: !keeping.isAwaited
            onAccepted: row.keep()
        }
        PushButton {
            text: keeping.isAwaited ? "Keeping…" : "Keep"
            enabled: entry.text.trim() !== "" && !keeping.isAwaited
            onClicked: row.keep()
        }
    }
    Trouble { text: keeping.trouble }
}
