import QtQuick
import Pellar.Account
import Pellar.Kit
import Pellar.Themes

// Leads through all pages of the cloud account. It shows the one that the account is on.
Column {
    id: login

    property var account: CloudAccount
    property bool isShown: true // its panel or sheet is open
    readonly property bool isWriting: isShown && (Window.window?.active ?? false) && !account.busy
    property Item first // the field that a page begins with, or its button
    property Item last // the field that had the keyboard last
    property bool copied
    readonly property Item focused: Window.activeFocusItem

    function takeKeyboard() {
        if (isWriting)
            (last || first)?.forceActiveFocus(last || first instanceof CloudEntry ? Qt.OtherFocusReason : Qt.TabFocusReason)
    }

    spacing: 14
    onIsWritingChanged: if (isWriting) Qt.callLater(takeKeyboard)
    onFocusedChanged: {
        let item = focused
        while (item && item !== login)
            item = item.parent
        if (!item && focused?.activeFocusOnTab) // the user has gone on to something else
            last = null
    }
    onIsShownChanged: if (!isShown) account.forgetEntry()
    Component.onDestruction: if (isShown) account.forgetEntry()

    Connections {
        target: login.account
        function onPageChanged() { login.last = null }
        function onReferenceChanged() { login.copied = false }
    }
    // A question of the keyring takes the keyboard for a moment, too.
    Timer {
        interval: 3000
        running: login.isShown && Qt.application.state !== Qt.ApplicationActive
        onTriggered: login.account.forgetEntry()
    }

    component Line: Item {
        default property alias buttons: end.data
        property alias begin: begin.data
        width: parent ? parent.width : 0
        height: Math.max(begin.height, end.height)
        Row { id: begin; spacing: 8 }
        Row { id: end; anchors.right: parent.right; spacing: 8 }
    }
    component Wide: PushButton { width: parent ? parent.width : implicitWidth; isLarge: true; isProminent: true }
    component Rule: Rectangle { width: parent ? parent.width : 0; height: 1; color: Theme.primary(0.14) }

    Words {
        width: parent.width
        visible: login.account.hostedPilot && login.account.page === CloudAccount.Email
        text: "Use your invited test email. Your regular Pellar Cloud account stays separate."
        color: Theme.secondary
        wrapMode: Text.Wrap
    }
    Loader {
        width: parent.width
        enabled: !login.account.busy
        sourceComponent: ({
            [CloudAccount.Unavailable]: unavailablePage,
            [CloudAccount.Email]: emailPage,
            [CloudAccount.Verify]: codePage,
            [CloudAccount.Security]: codePage,
            [CloudAccount.Register]: questionPage,
            [CloudAccount.Restore]: questionPage,
            [CloudAccount.Handle]: handlePage,
            [CloudAccount.Account]: accountPage,
            [CloudAccount.Reconnect]: againPage,
            [CloudAccount.Locked]: againPage
        })[login.account.page] || managementPage
    }
    Trouble { text: login.account.problem; color: Theme.red; font.pixelSize: Theme.callout }
    Words {
        width: parent.width
        visible: text !== "" && login.account.problem === ""
        text: login.account.message
        font.pixelSize: Theme.callout
        color: Theme.accentInk
        wrapMode: Text.Wrap
        Accessible.role: Accessible.AlertMessage
        Accessible.name: text
    }

    Component {
        id: unavailablePage
        CloudIntroduction {
            title: "Pellar Cloud is private"
            words: "Sign-up isn’t open yet. You can continue using Pellar on this " + Wording.machine + "."
        }
    }
    Component {
        id: emailPage
        Column {
            spacing: 14
            CloudIntroduction {
                title: "Sign in or create an account"
                words: login.account.isHosted ? "Enter your email address to receive a verification code."
                    : "Use a test email ending in @" + login.account.sandboxMail + ". We’ll check whether you already have an account."
            }
            FormField {
                title: "Email address"
                CloudEntry {
                    form: login
                    entry: "email"
                    isFirst: true
                    placeholderText: login.account.isHosted ? "Email address" : "you@" + login.account.sandboxMail
                    onDone: if (next.enabled) next.clicked()
                }
            }
            Wide {
                id: next
                text: "Continue"
                enabled: login.account.email, login.account.validEmail()
                onClicked: login.account.login()
            }
            Line {
                begin: PanelTextButton { text: "Recover Account"; onClicked: login.account.open(CloudAccount.Recovery) }
                Repeater {
                    model: login.account.isHosted ? [] : ["Apple", "Google"]
                    delegate: PanelTextButton {
                        required property string modelData
                        text: modelData + " fixture"
                        onClicked: login.account.useProvider(modelData.toLowerCase())
                    }
                }
            }
        }
    }
    Component {
        id: codePage
        Column {
            id: page
            readonly property bool isSecurity: login.account.page === CloudAccount.Security
            readonly property bool isEnrollment: !isSecurity && login.account.enrollmentCode
            readonly property bool isMailed: login.account.isHosted || isEnrollment
            spacing: 14
            CloudIntroduction {
                title: page.isSecurity ? "Verify before signing out" : "Verify your email"
                words: page.isMailed ? "Enter the code sent to " + (login.account.email || "your sign-in email") + "."
                    : "Choose “code” in the sandbox console and paste the reference for "
                        + (login.account.email || login.account.profile?.contactEmail || "your account") + "."
            }
            PanelTextButton { visible: !page.isMailed; text: login.copied ? "Reference copied" : "Copy reference"; onClicked: login.copy() }
            FormField {
                title: "Verification code"
                note: page.isEnrollment ? "Registration codes last 24 hours. Sign-in codes last three minutes."
                    : login.account.isHosted ? "This eight-digit code expires after three minutes. Request a new code after a failed attempt."
                    : "The eight-digit code expires after five minutes."
                CloudEntry {
                    form: login
                    entry: "code"
                    isFirst: true
                    isHidden: true
                    placeholderText: page.isEnrollment ? "6 or 8 digits" : "8 digits"
                    onDone: if (verify.enabled) verify.clicked()
                }
            }
            Line {
                begin: [
                    PushButton { text: page.isSecurity ? "Cancel" : "Change Email"; isLarge: true; onClicked: login.account.cancelChallenge() },
                    PushButton { visible: !page.isSecurity; text: "Resend"; isLarge: true; onClicked: login.account.login() }
                ]
                PushButton {
                    id: verify
                    text: page.isSecurity ? "Sign Out Others" : "Verify"
                    isLarge: true
                    isProminent: true
                    enabled: login.account.code, login.account.validCode()
                    onClicked: login.account.verify()
                }
            }
        }
    }
    Component {
        id: questionPage
        Column {
            id: asked
            readonly property bool isRestore: login.account.page === CloudAccount.Restore
            spacing: 14
            CloudIntroduction {
                title: asked.isRestore ? "Restore your account?" : "Create your account?"
                words: asked.isRestore
                    ? "Restore the account for " + login.account.email + " and cancel its scheduled deletion. Subscription renewal will stay off."
                    : "You verified " + login.account.email + ". Create a free Pellar Cloud account and choose a unique handle."
            }
            Words { visible: login.account.restoreBy !== ""; text: "Restore before " + login.account.restoreBy; color: Theme.secondary }
            Line {
                begin: PushButton { text: asked.isRestore ? "Keep Deletion Scheduled" : "Back"; isLarge: true; onClicked: login.account.signOut() }
                PushButton {
                    text: asked.isRestore ? "Restore Account" : "Create Free Account"
                    isLarge: true
                    isProminent: true
                    onClicked: login.account.confirm()
                    Component.onCompleted: {
                        login.first = this
                        Qt.callLater(login.takeKeyboard)
                    }
                }
            }
        }
    }
    Component {
        id: handlePage
        Column {
            spacing: 14
            CloudIntroduction {
                title: "Choose your handle"
                words: "Use 3–15 letters, numbers or underscores, including at least one English letter. Your handle is permanent."
            }
            Item {
                width: parent.width
                height: typed.height
                Words { id: at; anchors.verticalCenter: parent.verticalCenter; text: "@"; color: Theme.secondary }
                CloudEntry {
                    id: typed
                    x: at.width + 6
                    width: parent.width - x
                    form: login
                    entry: "handle"
                    isFirst: true
                    placeholderText: "Handle"
                    onDone: if (check.enabled && !check.isFree) check.clicked()
                }
            }
            Line {
                begin: PushButton { text: "Sign Out"; isLarge: true; onClicked: login.account.signOut() }
                PushButton {
                    id: check
                    readonly property bool isFree: login.account.checked !== "" && login.account.checked === login.account.handle
                    text: isFree ? "Claim Handle" : "Check Availability"
                    isLarge: true
                    isProminent: true
                    enabled: login.account.handle, login.account.validHandle()
                    onClicked: isFree ? login.account.claimHandle() : login.account.checkHandle()
                }
            }
        }
    }
    Component {
        id: accountPage
        Column {
            id: member
            readonly property var profile: login.account.profile
            spacing: 14
            Item {
                width: parent.width
                height: 40
                Symbol { id: face; anchors.verticalCenter: parent.verticalCenter; name: "person.crop.circle.fill"; size: 36; color: Theme.secondary }
                Column {
                    anchors { left: face.right; leftMargin: 12; right: reload.left; rightMargin: 8; verticalCenter: parent.verticalCenter }
                    spacing: 3
                    Words { width: parent.width; text: "@" + (member.profile?.handle || ""); font.weight: Font.DemiBold }
                    Words { width: parent.width; text: member.profile?.contactEmail || "Pellar Cloud"; color: Theme.secondary }
                }
                PanelIconButton {
                    id: reload
                    anchors { right: parent.right; verticalCenter: parent.verticalCenter }
                    symbol: "arrow.clockwise"
                    help: "Refresh account"
                    onClicked: login.account.reload()
                }
            }
            Rule { }
            FormField {
                title: "Display name"
                note: "Leave blank to use your handle."
                Item {
                    width: parent.width
                    height: typed.height
                    CloudEntry {
                        id: typed
                        width: parent.width - save.width - 8
                        form: login
                        entry: "name"
                        name: "Display name"
                        placeholderText: member.profile?.handle || "Display name"
                        onDone: if (save.enabled) save.clicked()
                    }
                    PushButton {
                        id: save
                        anchors.right: parent.right
                        text: "Save"
                        isLarge: true
                        enabled: login.account.name, member.profile, login.account.validName()
                        onClicked: login.account.rename()
                    }
                }
            }
            CloudSettings { account: login.account }
            Rule { }
            Line {
                begin: PushButton { text: "Sign Out Other Sessions"; isLarge: true; onClicked: others.open() }
                PushButton { text: "Sign Out"; isLarge: true; onClicked: login.account.signOut() }
            }
            Question {
                id: others
                title: "Sign out of all other sessions?"
                words: "This " + Wording.machine + " will stay signed in. You’ll need a fresh verification code."
                action: "Verify and Sign Out"
                isDestructive: true
                onAgreed: login.account.requestSignOutOthers()
            }
        }
    }
    Component {
        id: againPage
        Line {
            begin: PushButton { text: "Sign Out"; isLarge: true; onClicked: login.account.signOut() }
            PushButton {
                text: "Try Again"
                isLarge: true
                isProminent: true
                onClicked: login.account.page === CloudAccount.Locked ? login.account.resume() : login.account.reload()
            }
        }
    }
    Component { id: managementPage; CloudManagement { form: login } }

    function copy() {
        account.copyReference()
        copied = true
    }
}
