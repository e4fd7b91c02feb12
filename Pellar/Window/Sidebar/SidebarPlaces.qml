import QtQuick
import Pellar.Kit
import Pellar.Shared
import Pellar.Window

// The places of the home area.
SidebarList {
    id: list

    required property WorkspaceState window
    property var closed: []

    component Places: SidebarSection {
        id: section
        property var places: []
        closed: list.closed
        onFolded: titles => list.closed = titles
        content: Component {
            RowColumn {
                Repeater {
                    model: section.places
                    delegate: SidebarRow {
                        required property int modelData
                        text: WorkspacePlaces.title(modelData)
                        symbol: WorkspacePlaces.symbol(modelData)
                        isChosen: list.window.place === modelData
                        onClicked: list.window.place = modelData
                    }
                }
            }
        }
    }

    PreferenceFlag {
        id: marketplace
        key: "showsMarketplace"
        onChanged: {
            if (!isOn && list.window.place >= WorkspacePlace.Marketplace && list.window.place <= WorkspacePlace.JoinExpert)
                list.window.place = WorkspacePlace.Home
        }
    }
    Places { title: "Overview"; places: [WorkspacePlace.Home, WorkspacePlace.QuickStart] }
    Places {
        title: "Marketplace"
        visible: marketplace.isOn
        places: [WorkspacePlace.Marketplace, WorkspacePlace.HireExpert, WorkspacePlace.JoinExpert]
    }
    Places {
        title: "Creations"
        places: [WorkspacePlace.Recent, WorkspacePlace.ImagesVideos, WorkspacePlace.Documents, WorkspacePlace.WebProjects, WorkspacePlace.Research,
            WorkspacePlace.MusicAudio, WorkspacePlace.Films, WorkspacePlace.Books, WorkspacePlace.Miscellaneous]
    }
}
