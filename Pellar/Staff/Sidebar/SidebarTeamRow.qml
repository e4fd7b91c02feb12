import Pellar.Kit
import Pellar.Shared

// A team in a sidebar's list.
SidebarRecordRow {
    id: row

    required property var team

    text: team.name
    detail: ProfileLook.members(team.members.length) + (team.lead === "" ? "" : " · led by @" + team.lead)
    picture: TeamPicture { team: row.team; side: 30 }
}
