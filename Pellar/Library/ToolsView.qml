import QtQuick
import Pellar.Library

// What is open of the tools: a bundle of knowledge, or a plug-in.
Item {
    id: view

    required property Toolbox toolbox
    readonly property bool isKnowledge: toolbox.page === Toolbox.Knowledge
    readonly property var plugin: isKnowledge ? undefined : toolbox.plugin
    readonly property var last: ({}) // the plug-in that a page shows until it has gone

    function shownPlugin() {
        if (plugin !== undefined)
            last.plugin = plugin
        return last.plugin
    }

    ToolsPanel { anchors.fill: parent; visible: view.isKnowledge ? view.toolbox.bundle === null : view.plugin === undefined }
    Loader {
        anchors.fill: parent
        active: view.isKnowledge && view.toolbox.bundle !== null
        sourceComponent: BundleView { reader: view.toolbox.bundle; canClose: true; onClosed: view.toolbox.closeBundle() }
    }
    // Each opens at its top, and stays when something about it changes.
    Repeater {
        model: view.plugin === undefined ? [] : [view.plugin.kind + view.plugin.name]
        delegate: PluginPanel {
            anchors.fill: parent
            plugin: view.shownPlugin()
            plugins: view.toolbox.plugins
            onDismissed: view.toolbox.choose("")
        }
    }
}
