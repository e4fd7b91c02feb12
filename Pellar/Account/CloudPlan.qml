import QtQuick
import Pellar.Account
import Pellar.Kit
import Pellar.Themes

// How it stands with the plan, and the ways to pay for it.
Column {
    id: plan

    required property var account
    readonly property var studio: account.studio
    readonly property string action: studio.catalog, studio.canResumeCheckout, studio.monthlyAction(account.customer)
    property string use

    spacing: 10
    enabled: !account.busy

    component Line: Words { width: parent ? parent.width : implicitWidth; visible: text !== ""; color: Theme.secondary; wrapMode: Text.Wrap }

    Item {
        width: parent.width
        height: Math.max(24, standing.height)
        Line {
            id: standing
            width: parent.width - 34
            anchors.verticalCenter: parent.verticalCenter
            text: plan.studio.plan || (plan.studio.error === "" ? "Your plan is being read." : "")
            color: Theme.ink
        }
        PanelIconButton { anchors.right: parent.right; symbol: "arrow.clockwise"; help: "Refresh plan"; onClicked: plan.account.refresh() }
    }
    Column {
        width: parent.width
        visible: plan.action !== ""
        spacing: 10
        Row {
            visible: plan.studio.selectsUse
            spacing: 8
            Words { height: 24; verticalAlignment: Text.AlignVCenter; text: "For" }
            Repeater {
                model: ["personal", "business"]
                delegate: PushButton {
                    required property string modelData
                    text: modelData === "personal" ? "Personal use" : "Business use"
                    isChosen: plan.use === modelData
                    isProminent: isChosen
                    spokenRole: Accessible.RadioButton
                    onClicked: plan.use = modelData
                }
            }
        }
        CheckBox { id: terms; visible: plan.account.customer; text: "I agree to pay $50 each month until I cancel." }
        CheckBox { id: location; visible: plan.account.customer; text: "My billing address is in the United States." }
        PushButton {
            text: plan.action
            isLarge: true
            isProminent: true
            enabled: !plan.account.customer || (terms.checked && location.checked && (plan.use !== "" || !plan.studio.selectsUse))
            onClicked: plan.account.subscribe(terms.checked, plan.studio.selectsUse ? plan.use : "", location.checked)
        }
    }
    Line { text: plan.studio.order && "Checkout " + plan.studio.order }
    PushButton {
        visible: plan.studio.catalog, plan.studio.showsPortal(plan.account.customer)
        text: "Manage Billing"
        isLarge: true
        onClicked: plan.account.openPortal()
    }
}
