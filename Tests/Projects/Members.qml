import QtQuick
import Pellar.Projects

// Who is on the chosen project.
ProjectMembersSection {
    project: threads.project
}
