import QtQuick
import Pellar.Shared

// Asks where the AI comes from: "local" or "remote".
Row {
    id: picker

    property real room // how wide it may be
    readonly property var sources: local.isOn ? ["local", "remote"] : ["remote"]

    signal choose(string source)

    spacing: 28

    PreferenceFlag { id: local; key: "showsLocalAI" }
    Repeater {
        model: picker.sources
        delegate: AISourceCard {
            required property string modelData
            anchors.verticalCenter: parent.verticalCenter
            width: Math.min(346, (picker.room - picker.spacing * (picker.sources.length - 1)) / picker.sources.length)
            isLocal: modelData === "local"
            onClicked: picker.choose(modelData)
        }
    }
}
