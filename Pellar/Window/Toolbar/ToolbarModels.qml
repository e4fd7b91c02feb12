import QtQuick
import Pellar.AIs
import Pellar.Account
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

    onPageChanged: models.leave()
    onIsShownChanged: if (isShown) models.refresh()
    onAsksProvidersChanged: if (asksProviders) models.checkKeys()
    Component.onCompleted: if (asksProviders) models.checkKeys()

    ModelsDesk { id: models; agents: [...panel.roster.agents, ...panel.roster.owned] }
    Connections {
        target: models.shelf
        function onAddedChanged() { panel.roster.ensureChief() } // the Chief of Staff may have had no model, or have lost it
    }

    Connections {
        target: CloudAccount
        function onModelRevisionChanged() { models.refresh() }
    }

    Resident {
        isShown: panel.page === "My AIs" && models.edit === undefined
        MyAIsPage { anchors.fill: parent; desk: models; onWantsMore: panel.turned("Remote AIs") }
    }
    Resident {
        id: cloud
        isShown: panel.page === "Pellar Cloud" && models.edit === undefined
        Loader {
            anchors.fill: parent
            active: CloudAccount.isOffered
            sourceComponent: CloudPage { isShown: panel.isShown && cloud.isShown }
        }
    }
    Resident {
        isShown: panel.page === "Remote AIs" && models.edit === undefined
        RemoteAIsPage { anchors.fill: parent; desk: models }
    }
    Resident {
        isShown: panel.page === "Local AIs" && models.edit === undefined
        Notice {
            anchors.fill: parent
            symbol: "memorychip"
            title: "Local AIs"
            words: "Models that run on this " + Wording.machine + " will be listed here."
        }
    }
    Resident {
        isShown: models.edit !== undefined
        ScrollArea {
            anchors.fill: parent
            Repeater {
                model: models.edit === undefined ? [] : [models.edit]
                delegate: ModelForm { required property var modelData; x: Math.round((parent.width - width) / 2); y: 14; desk: models; edit: modelData }
            }
        }
    }
}
