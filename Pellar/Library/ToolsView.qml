import QtQuick
import Pellar.Library

// What is open of the tools: a bundle of knowledge, or a plug-in.
Item {
    id: view

    required property Toolbox toolbox
    readonly property bool isKnowledge: toolbox.page === Toolbox.Knowledge
    readonly property var plugin: isKnowledge ? undefined : toolbox.plugin

    ToolsPanel { anchors.fill: parent; visible: view.isKnowledge ? view.toolbox.bundle === null : view.plugin === undefined }
    Loader {
        anchors.fill: parent
        active: view.isKnowledge && view.toolbox.bundle !== null
        sourceComponent: BundleView { reader: view.toolbox.bundle; canClose: true; onClosed: view.toolbox.closeBundle() }
    }
    // Each opens at its top.
    Repeater {
        model: view.plugin === undefined ? [] : [view.plugin]
        delegate: PluginPanel { required property var modelData; anchors.fill: parent; plugin: modelData; onDismissed: view.toolbox.choose("") }
    }
}
