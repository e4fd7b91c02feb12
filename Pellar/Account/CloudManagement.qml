import QtQuick
import Pellar.Account
import Pellar.Kit
import Pellar.Themes

// One page of the account's management: a change that the user begins, or a step on the way to it.
Column {
    id: management

    required property var form // a CloudLoginForm
    readonly property var account: form.account
    readonly property int page: account.page

    width: parent ? parent.width : implicitWidth
    spacing: 14

    component Actions: Item {
        id: actions
        property string action // none: there is only the way back
        property bool canAct: true
        property bool isDestructive
        signal acted()
        function act() { if (canAct) acted() }
        width: parent ? parent.width : 0
        height: 30
        PushButton {
            text: "Back"
            isLarge: true
            onClicked: management.page === CloudAccount.Challenge && management.account.challenge.isRecovery ? leaving.open() : management.account.goBack()
        }
        PushButton {
            anchors.right: parent.right
            visible: text !== ""
            text: actions.action
            isLarge: true
            isProminent: true
            isDestructive: actions.isDestructive
            enabled: actions.canAct
            onClicked: actions.acted()
        }
    }
    Question {
        id: leaving
        title: "Leave recovery? Your original code has already been used."
        action: "Leave Recovery"
        isDestructive: true
        onAgreed: management.account.goBack()
    }

    Loader {
        width: parent.width
        sourceComponent: ({
            [CloudAccount.Methods]: methods,
            [CloudAccount.SignInAddress]: address,
            [CloudAccount.ContactAddress]: address,
            [CloudAccount.Issue]: issue,
            [CloudAccount.Saved]: saved,
            [CloudAccount.Recovery]: recovery,
            [CloudAccount.Challenge]: challenge,
            [CloudAccount.Deletion]: deletion,
            [CloudAccount.ImmediateDeletion]: deletion
        })[management.page] || interrupted
    }

    Component { id: interrupted; Actions { } }
    Component {
        id: methods
        Column {
            spacing: 14
            CloudIntroduction {
                title: "Sign-in methods"
                words: "Keep email for account verification. Apple and Google use offline test identities only."
            }
            Words { width: parent.width; text: management.account.loginAddress || "Email" }
            Repeater {
                model: management.account.isHosted ? [] : ["apple", "google"]
                delegate: Item {
                    id: provider
                    required property string modelData
                    readonly property string name: modelData === "apple" ? "Apple" : "Google"
                    readonly property string linked: management.account.profile, management.account.linked(modelData)
                    width: parent.width
                    height: 36
                    Column {
                        Words { text: provider.name; font.weight: Font.DemiBold }
                        Words { text: provider.linked || "Not linked"; color: Theme.secondary }
                    }
                    PushButton {
                        anchors { right: parent.right; verticalCenter: parent.verticalCenter }
                        text: provider.linked === "" ? "Link…" : "Unlink…"
                        enabled: management.account.profile, provider.linked === "" ? management.account.loginAddress !== "" : management.account.canUnlink()
                        onClicked: provider.linked === "" ? management.account.useProvider(provider.modelData) : management.account.unlink(provider.modelData)
                    }
                }
            }
            Actions { }
        }
    }
    Component {
        id: address
        Column {
            id: change
            readonly property bool isContact: management.page === CloudAccount.ContactAddress
            spacing: 14
            CloudIntroduction {
                title: change.isContact ? "Change contact email" : "Change sign-in email"
                words: "Verify the new address and your current login. "
                    + (change.isContact ? "Your sign-in email stays the same." : "All sessions will end.")
            }
            Words {
                width: parent.width
                text: (change.isContact ? management.account.profile?.contactEmail : management.account.loginAddress) || "No email"
                font.weight: Font.Medium
            }
            FormField {
                title: "New address"
                CloudEntry { form: management.form; entry: "destination"; isFirst: true; placeholderText: management.addressHint; onDone: verify.act() }
            }
            Actions {
                id: verify
                action: "Verify New Email"
                canAct: management.account.destination, management.account.validDestination()
                onActed: management.account.changeAddress()
            }
        }
    }
    Component {
        id: issue
        Column {
            spacing: 14
            CloudIntroduction {
                title: "Get a recovery code"
                words: "This replaces any previous code. Save the new code privately. You can use it once if you lose access to your sign-in methods."
            }
            Actions { action: "Continue"; onActed: management.account.issueCode() }
        }
    }
    Component {
        id: saved
        Column {
            id: kept
            property bool isRevealed
            spacing: 14
            CloudIntroduction {
                title: "Save your recovery code"
                words: "This code won’t appear again. Keep it safe before closing this view or switching apps."
            }
            PushButton { visible: !kept.isRevealed; text: "Reveal Code"; isLarge: true; onClicked: kept.isRevealed = true }
            TextInput {
                visible: kept.isRevealed
                text: management.account.issuedCode
                readOnly: true
                selectByMouse: true
                font { family: "monospace"; pixelSize: 15 }
                color: Theme.ink
                selectionColor: Qt.alpha(Theme.accent, 0.35)
                selectedTextColor: Theme.ink
                Accessible.role: Accessible.StaticText
                Accessible.name: text
            }
            Words {
                width: parent.width
                visible: !management.account.signedIn
                text: "Sign in with your replacement email after saving the code."
                wrapMode: Text.Wrap
            }
            PushButton { text: "I’ve Saved It"; isLarge: true; isProminent: true; enabled: kept.isRevealed; onClicked: management.account.forgetEntry() }
        }
    }
    Component {
        id: recovery
        Column {
            spacing: 14
            CloudIntroduction {
                title: "Recover your account"
                words: management.account.customer
                    ? "Starting uses your saved code. Verify your new email twice within five minutes. It will become your sign-in and contact email."
                    : "Starting uses up your saved code. Verify both addresses to replace your sign-in and contact details. Finish here before quitting."
            }
            CloudEntry { form: management.form; entry: "secret"; isFirst: true; isHidden: true; placeholderText: "24-character recovery code" }
            FormField {
                title: "New sign-in email"
                CloudEntry { form: management.form; entry: "destination"; placeholderText: management.addressHint; onDone: start.act() }
            }
            FormField {
                visible: !management.account.customer
                title: "Contact email"
                CloudEntry { form: management.form; entry: "mailbox"; placeholderText: management.addressHint; onDone: start.act() }
            }
            Actions {
                id: start
                action: "Start Recovery"
                canAct: management.account.secret, management.account.destination, management.account.mailbox, management.account.canRecover()
                onActed: management.account.recover()
            }
        }
    }
    Component {
        id: challenge
        Column {
            id: step
            readonly property var asked: management.account.challenge
            readonly property bool isEntry: asked.wantsCode || asked.wantsStatement
            spacing: 14
            CloudIntroduction { title: step.asked.title; words: step.asked.words }
            PanelTextButton {
                visible: step.isEntry && !management.account.isHosted
                text: management.form.copied ? "Copied" : step.asked.wantsStatement ? "Copy nonce" : "Copy reference"
                onClicked: management.form.copy()
            }
            Repeater { // anew for each step, so that it has the keyboard
                model: step.isEntry ? [step.asked] : []
                delegate: CloudEntry {
                    required property var modelData
                    form: management.form
                    entry: modelData.wantsCode ? "code" : "secret"
                    isFirst: true
                    isHidden: true
                    placeholderText: modelData.wantsStatement ? "Offline statement" : management.account.customer ? "Verification code" : "8 digits"
                    onDone: next.act()
                }
            }
            Actions {
                id: next
                action: step.asked.action
                isDestructive: step.asked.isDestructive
                canAct: management.account.code, management.account.secret,
                    step.asked.wantsCode ? management.account.validCode() : !step.asked.wantsStatement || management.account.secret !== ""
                onActed: step.isEntry ? management.account.answerChallenge() : management.account.sendCode()
            }
        }
    }
    Component {
        id: deletion
        Column {
            id: end
            readonly property bool isNow: management.page === CloudAccount.ImmediateDeletion
            spacing: 14
            CloudIntroduction {
                title: "Delete @" + (management.account.profile?.handle || "") + "?"
                words: management.account.customer
                    ? "This signs you out everywhere and cancels billing immediately. No automatic refund is issued. Local files and conversations stay on this " + Wording.machine + "."
                    : "Verify your email to sign out on all devices and cancel any subscription immediately. There’s no refund."
            }
            Row {
                spacing: 8
                Words { height: 24; verticalAlignment: Text.AlignVCenter; text: "When" }
                Repeater {
                    model: [{ title: "In 30 days", page: CloudAccount.Deletion }, { title: "Immediately", page: CloudAccount.ImmediateDeletion }]
                    delegate: PushButton {
                        required property var modelData
                        text: modelData.title
                        isChosen: management.page === modelData.page
                        isProminent: isChosen
                        spokenRole: Accessible.RadioButton
                        onClicked: if (!isChosen) management.account.open(modelData.page)
                    }
                }
            }
            Words {
                width: parent.width
                text: end.isNow ? "Permanent deletion cannot be undone. Type DELETE to continue."
                    : management.account.customer
                        ? "Restore within 30 days to use any remaining paid time. Renewal stays off. We’ll email a reminder seven days before deletion."
                        : "You can restore your account within 30 days and use any remaining paid time. Renewal stays off."
                color: end.isNow ? Theme.red : Theme.ink
                wrapMode: Text.Wrap
            }
            CloudEntry { visible: end.isNow; form: management.form; entry: "confirmation"; placeholderText: "DELETE"; onDone: next.act() }
            Actions {
                id: next
                action: "Continue"
                canAct: !end.isNow || management.account.confirmation === "DELETE"
                onActed: management.account.deleteAccount()
            }
        }
    }

    readonly property string addressHint: account.hostedPilot ? "Invited email address" : account.isHosted ? "Email address" : "you@" + account.sandboxMail
}
