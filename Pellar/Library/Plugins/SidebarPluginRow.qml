import Pellar.Kit
import Pellar.Library

// A skill, a connector or a blueprint in a sidebar's list.
SidebarRecordRow {
    id: row

    required property var plugin

    text: plugin.title
    detail: plugin.summary
    help: plugin.title
    picture: PluginPicture { plugin: row.plugin; side: 30 }
}
