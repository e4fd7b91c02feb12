import Pellar.Kit
import Pellar.Shared

// A project in a sidebar's list.
SidebarRecordRow {
    id: row

    required property var project

    text: project.name
    detail: project.description || ProfileLook.members(project.members.length)
    help: project.reference
    picture: ProjectPicture { project: row.project; side: 30 }
}
