import QtQuick
import Pellar.Account
import Pellar.Kit
import Pellar.Themes

// The hosted service among the AIs: who is signed in, the plan, and what the models can do with it.
ScrollArea {
    id: page

    property var account: CloudAccount
    property bool isShown: true
    readonly property var studio: account.studio
    readonly property bool isMember: account.signedIn && account.page !== CloudAccount.Handle

    // The week's allowance may have begun anew since, and the plan have changed elsewhere.
    function look() { if (isShown && isMember) account.look() }

    onIsShownChanged: look()
    Component.onCompleted: look()

    Column {
        x: 18
        width: Math.min(parent.width - 36, 460)
        topPadding: 16
        bottomPadding: 18
        spacing: 14

        Item {
            width: parent.width
            height: 28
            CloudLoginTitle { anchors.verticalCenter: parent.verticalCenter; account: page.account }
            Row {
                anchors { right: parent.right; verticalCenter: parent.verticalCenter }
                visible: page.isMember
                spacing: 6
                Repeater {
                    model: [{ title: "Models", section: CloudStudio.Models }, { title: "Account", section: CloudStudio.Account }]
                    delegate: PushButton {
                        required property var modelData
                        text: modelData.title
                        isChosen: page.studio.section === modelData.section
                        isProminent: isChosen
                        spokenRole: Accessible.PageTab
                        onClicked: page.studio.section = modelData.section
                    }
                }
            }
        }
        Loader {
            width: parent.width
            active: page.isMember && page.studio.section === CloudStudio.Models
            visible: active
            sourceComponent: CloudModels { account: page.account }
        }
        Loader {
            width: parent.width
            active: page.isMember && page.studio.section === CloudStudio.Account
            visible: active
            sourceComponent: CloudPlan { account: page.account }
        }
        Trouble { visible: page.isMember && text !== ""; text: page.studio.error; color: Theme.red; font.pixelSize: Theme.callout }
        Rectangle {
            width: parent.width
            height: 1
            visible: page.isMember && page.studio.section === CloudStudio.Account
            color: Theme.primary(0.14)
        }
        Loader {
            width: parent.width
            active: !page.isMember || page.studio.section === CloudStudio.Account
            visible: active
            sourceComponent: CloudLoginForm { account: page.account; isShown: page.isShown }
        }
        CloudFeedbackMenu { visible: CloudFeedback.topics.length > 0 }
    }
}
