#include "Account/CloudAccount.h"

#include "Platform/DataFolder.h"
#include "Platform/Preferences.h"
#include "Platform/Text.h"
#include "Platform/ThisProgram.h"
#include "Providers/AddedModels.h"
#include "Providers/Cloud/CloudRouting.h"
#include "Providers/Cloud/CloudValues.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>

using namespace std::chrono_literals;

static const QString pilot = "dev.pellar.app.hostedpilot";

CloudAccount &CloudAccount::shared()
{
    static CloudAccount &account = *configured();
    return account;
}

CloudAccount *CloudAccount::create(QQmlEngine *, QJSEngine *)
{
    QJSEngine::setObjectOwnership(&shared(), QJSEngine::CppOwnership);
    return &shared();
}

// The session of this program, with what it is kept in. `preference` has the number by which the service knows this installation.
static std::pair<std::shared_ptr<CloudSession>, std::shared_ptr<CloudKeychain>> openSession(const QString &preference)
{
    const std::shared_ptr<CloudKeychain> keychain = CloudKeychain::ofThisProgram();
    const QUuid kept(Preferences::shared().text(preference)), installation = kept.isNull() ? QUuid::createUuid() : kept;
    const std::shared_ptr<CloudSession> session = CloudSession::ofThisProgram(keychain, installation);
    Preferences::shared().set(preference, installation.toString(QUuid::WithoutBraces).toUpper());
    return {session, keychain};
}

CloudAccount *CloudAccount::configured()
{
    if (ThisProgram::facts().identifier != pilot) {
        try {
            const auto [session, keychain] = openSession("CloudInstallation");
            return new CloudAccount(session, keychain);
        } catch (const CloudFailure &) {
            // This program has no service.
        }
    }
    return new CloudAccount({});
}

CloudAccount::CloudAccount(std::shared_ptr<CloudSession> session, std::shared_ptr<const CloudKeychain> keychain) :
    page_(session ? Page::Email : Page::Unavailable), cloudEnabled_(true), isReady_(!session),
    hostedPilot_(session ? session->service() == CloudClient::Service::Pilot : ThisProgram::facts().identifier == pilot),
    session_(std::move(session)), keychain_(std::move(keychain))
{
    useStudio({});
    connect(this, &CloudAccount::handleChanged, this, [this] {
        set_checked({});
        set_message({});
        set_problem({});
    });
    for (const auto signal : {&CloudAccount::busyChanged, &CloudAccount::pageChanged})
        connect(this, signal, this, &CloudAccount::sandboxChanged);
    // A payment is found when the user comes back from its page.
    if (qGuiApp)
        connect(qGuiApp, &QGuiApplication::applicationStateChanged, this, [this](Qt::ApplicationState state) {
            if (state == Qt::ApplicationActive && studio()->billingVisit)
                checkBilling(BillingTrigger::Foreground);
        });
    if (qApp)
        connect(qApp, &QCoreApplication::aboutToQuit, this, [this] {
            if (session_)
                session_->finishExchange(3s);
        });
    again_.setInterval(1min);
    again_.callOnTimeout(this, &CloudAccount::askAgain);
}

CloudAccount::~CloudAccount()
{
    if (!route_.first.isEmpty())
        CloudRouting::clear(AddedModels::file());
}

void CloudAccount::useStudio(const std::optional<QString> &owner)
{
    looking_ = {};
    isLooking_ = looksAgain_ = false;
    billing_ = {};
    const QString typed = owner && studio_ ? studio_->prompt() : QString(); // when the last sign-in ended by itself
    studio_.reset(new CloudStudio(owner, session_ ? std::optional(session_->sandboxPort()) : std::nullopt, DataFolder::path()));
    studio_->set_prompt(typed);
    connect(studio(), &CloudStudio::catalogChanged, this, &CloudAccount::syncModels);
    emit studioChanged();
}

void CloudAccount::start()
{
    if (!session_ || std::exchange(hasStarted_, true))
        return;
    resume();
    again_.start();
}

bool CloudAccount::isExpected() const
{
    const bool isLocked = page() == Page::Locked && !(keychain_ && keychain_->isMissing());
    return signedIn() || !isReady() || page() == Page::Reconnect || isLocked;
}

QString CloudAccount::loginAddress() const
{
    for (const CloudIdentity &method : profile() ? profile()->authenticationMethods : QList<CloudIdentity>())
        if (method.provider == "email")
            return method.email.value_or("");
    return {};
}

// What the start got no answer to.
void CloudAccount::askAgain()
{
    if (busy() || !connection_.isOnline())
        return;
    if (signedIn() && !studio()->catalog())
        return look();
    if (page() != Page::Reconnect)
        return;
    asking_ = Errand([session = session_] { return session->perform({Action::Reload()}); },
        [this](std::future<CloudSession::Result> answer) {
            const Action action{Action::Reload()};
            try {
                take(answer.get(), action);
            } catch (const CloudFailure &failure) {
                if (failure.reason == CloudFailure::Expired || failure.reason == CloudFailure::Storage)
                    report(failure, action);
            } catch (const Cancelled &) {
            }
        });
}

void CloudAccount::look()
{
    if (std::exchange(isLooking_, true)) {
        looksAgain_ = true;
        return;
    }
    looking_ = Errand([worker = worker()] { worker.refresh(); },
        [this, isFirst = !studio()->catalog()](std::future<void> done) {
            isLooking_ = false;
            const CloudWork work{CloudWork::Refresh()};
            try {
                done.get();
                if (isFirst)
                    studio()->tell({}); // why it couldn't be read before
                resumePendingMembership();
            } catch (const CloudFailure &failure) {
                if (failure.reason == CloudFailure::Expired || failure.reason == CloudFailure::Storage)
                    report(failure, {Action::Work{work}});
                else if (!studio()->catalog() || failure.reason == CloudFailure::Restricted)
                    studio()->explain(failure, work);
            } catch (const Cancelled &) {
            }
            set_isReady(true);
            if (std::exchange(looksAgain_, false) && signedIn())
                look();
        });
}

// What was typed

static QString normal(const QString &address)
{
    return address.trimmed().toLower();
}

static bool hasSpace(const QString &text)
{
    return std::ranges::any_of(text, [](QChar letter) { return letter.isSpace(); });
}

bool CloudAccount::accepts(const QString &typed) const
{
    const QString address = normal(typed), domain = address.section('@', 1);
    const bool isAddress = address.count('@') == 1 && !address.startsWith('@') && !hasSpace(address) && address.toUtf8().size() <= 320;
    return isAddress && (isHosted() ? domain.contains('.') : domain == sandboxMail());
}

QString CloudAccount::sandboxMail()
{
    return CloudValues::known().sandboxMail;
}

bool CloudAccount::validEmail() const
{
    return accepts(email());
}

bool CloudAccount::validCode() const
{
    const bool isEnrollment =
        page() == Page::Verify ? enrollmentCode() : customer() && page() == Page::Challenge && challenge().isEnrollment;
    return (code().size() == 8 || (code().size() == 6 && isEnrollment)) &&
        std::ranges::all_of(code(), [](QChar letter) { return letter >= '0' && letter <= '9'; });
}

bool CloudAccount::validName() const
{
    const QString typed = name().trimmed();
    return profile() && typed != profile()->displayName.value_or("") && typed.toUcs4().size() <= 80;
}

bool CloudAccount::validDestination() const
{
    if (!profile())
        return false;
    const QString now = page() == Page::ContactAddress ? profile()->contactEmail.value_or("") : loginAddress();
    return accepts(destination()) && normal(destination()) != now;
}

static QString recoveryCode(QString typed)
{
    typed.remove('-');
    return typed.simplified().remove(' ');
}

bool CloudAccount::canRecover() const
{
    const QString code = recoveryCode(secret());
    const bool isCode =
        code.size() == 24 && std::ranges::all_of(code, [](QChar letter) { return letter.unicode() < 128 && letter.isLetterOrNumber(); });
    return isCode && accepts(destination()) && (customer() || accepts(mailbox()));
}

static std::optional<QDateTime> timeIn(const QString &text)
{
    const QDateTime time = QDateTime::fromString(text, Qt::ISODate);
    return time.isValid() ? std::optional(time.toLocalTime()) : std::nullopt;
}

QString CloudAccount::restorationDeadline(const QString &text)
{
    const std::optional<QDateTime> time = timeIn(text);
    return time ? Text::partsOfTime(*time, "yMMMdjmmssz") : text;
}

QString CloudAccount::lastActive(const QString &text)
{
    const std::optional<QDateTime> time = timeIn(text);
    return time ? "Last active " + Text::dateAndTime(*time) : QString();
}

static const CloudIdentity *identity(const std::optional<CloudProfile> &profile, const QString &provider)
{
    if (!profile)
        return nullptr;
    const auto found = std::ranges::find(profile->authenticationMethods, provider, &CloudIdentity::provider);
    return found == profile->authenticationMethods.end() ? nullptr : &*found;
}

QString CloudAccount::linked(const QString &provider) const
{
    const CloudIdentity *const found = identity(profile(), provider);
    return found ? found->email.value_or("Linked") : QString();
}

// The account's management

void CloudAccount::begin(const CloudAction &action, const QString &title)
{
    if (busy())
        return;
    isDestructive_ = std::holds_alternative<CloudAction::Delete>(action.what) || std::holds_alternative<CloudAction::Unlink>(action.what);
    operation_ = title;
    submit({Action::Manage{action}});
}

void CloudAccount::open(Page page)
{
    if (busy())
        return;
    clearForm();
    set_page(page);
    set_problem({});
    set_message({});
}

void CloudAccount::changeAddress()
{
    const bool isContact = page() == Page::ContactAddress;
    begin({CloudAction::Address{isContact ? CloudAddress::Contact : CloudAddress::SignIn, normal(destination())}},
        isContact ? "Change contact email" : "Change sign-in email");
}

static QString providerName(const QString &provider)
{
    return provider.left(1).toUpper() + provider.mid(1);
}

void CloudAccount::useProvider(const QString &provider)
{
    if (const auto known = valueNamed<CloudProvider>(provider))
        begin({CloudAction::Provider{*known}}, signedIn() ? "Link " + providerName(provider) : QString());
}

void CloudAccount::unlink(const QString &provider)
{
    if (const CloudIdentity *const found = identity(profile(), provider))
        begin({CloudAction::Unlink{found->identityId}}, "Unlink " + providerName(provider));
}

void CloudAccount::issueCode()
{
    begin({CloudAction::Issue()}, "Replace recovery code");
}

void CloudAccount::recover()
{
    const QString login = normal(destination());
    begin({CloudAction::Recover{recoveryCode(secret()), login, customer() ? login : normal(mailbox())}}, "Recover account");
}

void CloudAccount::deleteAccount()
{
    const bool isNow = page() == Page::ImmediateDeletion;
    begin({CloudAction::Delete{isNow ? CloudDeletion::Immediate : CloudDeletion::Scheduled}},
        isNow ? "Delete permanently" : "Schedule deletion");
}

void CloudAccount::answerChallenge()
{
    submit({Action::Manage{{CloudAction::Answer{challenge().wantsStatement ? secret().trimmed() : code()}}}});
}

void CloudAccount::forgetEntry()
{
    set_code({});
    set_secret({});
    set_confirmation({});
    if (page() != Page::Saved)
        return;
    clearForm();
    set_page(signedIn() ? Page::Account : Page::Email);
}

void CloudAccount::copyReference() const
{
    auto *copy = new QMimeData;
    copy->setText(reference());
    copy->setData("x-kde-passwordManagerHint", "secret"); // histories of the clipboard leave it out
    QClipboard *const clipboard = QGuiApplication::clipboard();
    clipboard->setMimeData(copy);
    QTimer::singleShot(1min, clipboard, [clipboard, reference = reference()] {
        if (clipboard->ownsClipboard() && clipboard->text() == reference)
            clipboard->clear();
    });
}

// The payments' sandbox

void CloudAccount::setSandboxEnabled(bool isEnabled)
{
    if (!canChangeSandbox() || isEnabled == hasSession())
        return;
    if (isEnabled) {
        try {
            std::tie(session_, keychain_) = openSession("PilotInstallation");
        } catch (const CloudFailure &) {
            set_problem("This build is missing its sandbox connection settings.");
        }
    } else {
        session_.reset();
        hasStarted_ = false;
        again_.stop();
        show(CloudStep());
    }
    if (session_ || !isEnabled) {
        set_problem({});
        set_page(session_ ? Page::Email : Page::Unavailable);
    }
    Preferences::shared().set("StripeSandboxDisabled", !session_);
    emit sessionChanged();
    start();
}
