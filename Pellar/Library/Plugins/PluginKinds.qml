pragma Singleton
import QtQuick

// What the kinds of plug-ins are called, and their symbols, in the order of PluginKind.
QtObject {
    readonly property var symbols: ["wand.and.stars", "cable.connector", "map.fill", "puzzlepiece.extension.fill"]
    readonly property var one: ["Skill", "Connector", "Blueprint", "Add-On"]
    readonly property var many: ["Skills", "Connectors", "Blueprints", "Add-Ons"]
}
