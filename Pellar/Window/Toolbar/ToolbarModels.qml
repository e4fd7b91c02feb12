import QtQuick
import Pellar.AIs
import Pellar.Kit
import Pellar.Staff
import Pellar.Themes

// The AI models: those that the user has, and the providers that they come from.
Item {
    id: panel

    required property string page
    required property AgentRoster roster
    property bool isShown
    readonly property bool asksProviders: isShown && page === "Remote AIs"

    signal turned(string page)

    onIsShownChanged: if (isShown) desk.refresh()
    onAsksProvidersChanged: if (asksProviders) desk.checkKeys()
    Component.onCompleted: if (asksProviders) desk.checkKeys()

    ModelsDesk { id: desk; agents: [...panel.roster.agents, ...panel.roster.owned] }

    Resident {
        isShown: panel.page === "My AIs" && desk.edit === undefined
        MyAIsPage { anchors.fill: parent; desk: desk; onWantsMore: panel.turned("Remote AIs") }
    }
    Resident {
        isShown: panel.page === "Remote AIs" && desk.edit === undefined
        RemoteAIsPage { anchors.fill: parent; desk: desk }
    }
    Resident {
        isShown: panel.page === "Local AIs" && desk.edit === undefined
        Notice {
            anchors.fill: parent
            symbol: "memorychip"
            title: "Local AIs"
            words: "Models that run on this " + Wording.machine + " will be listed here."
        }
    }
    Resident {
        isShown: desk.edit !== undefined
        ScrollArea {
            anchors.fill: parent
            Repeater {
                model: desk.edit === undefined ? [] : [desk.edit]
                delegate: ModelForm { required property var modelData; x: Math.round((parent.width - width) / 2); y: 14; desk: desk; edit: modelData }
            }
        }
    }
}
