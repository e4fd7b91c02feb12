import QtQuick
import Pellar.Kit
import Pellar.Shared
import Pellar.Staff
import Pellar.Themes

// The buttons at the top of a profile with which its record is changed and removed:
//   ProfileActions { kind: "Team"; name: team.name; warning: "…"; onRemoving: outcome => roster.remove(team, outcome) }
Column {
    id: actions

    required property string kind // "Agent"
    required property string name
    property string warning // what goes along, and what stays
    property var findWarning // or a function that is given an Outcome, which comes with it: it is read when it is needed
    property bool canEdit: true
    property bool canRemove: true

    signal edited()
    signal removing(var outcome)

    spacing: 6

    function ask() {
        removal.forget()
        if (findWarning)
            findWarning(found)
        else
            sure.open()
    }

    Outcome { id: removal }
    Outcome {
        id: found
        onCame: words => {
            actions.warning = words
            sure.open()
        }
    }

    Row {
        anchors.right: parent.right
        spacing: 6
        ProfileActionButton { visible: actions.canEdit; text: "Edit"; symbol: "pencil"; onClicked: actions.edited() }
        ProfileActionButton {
            visible: actions.canRemove
            enabled: !removal.isAwaited && !found.isAwaited
            text: "Remove"
            symbol: "trash"
            onClicked: actions.ask()
        }
    }
    Trouble {
        anchors.right: parent.right
        width: Math.min(implicitWidth, 220)
        text: removal.trouble || found.trouble
        color: Theme.red
        horizontalAlignment: Text.AlignRight
    }
    Question {
        id: sure
        title: "Remove " + actions.name + "?"
        words: actions.warning
        action: "Remove " + actions.kind
        cancelTitle: "Keep"
        isDestructive: true
        onAgreed: actions.removing(removal)
    }
}
