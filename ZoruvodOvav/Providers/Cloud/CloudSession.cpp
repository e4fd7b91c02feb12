/*
 * Holds one sign-in to the hosted account and carries out the actions on it. All actions but
 * `Work` run in turn behind `gate_`, which is how they share the tokens, the decision, the flow
 * and the pending code; `mutex_` guards the little that is read from outside a turn. A new sign-in
 * goes through `open`, which may leave it waiting for the user's confirmation, and through
 * `accept`, which keeps it. `signedIn` renews tokens that have grown old before an action uses
 * them. When the service refuses a sign-in as expired, it is cleared here and in the keyring.
 */
#include "Providers/Cloud/CloudSession.h"

#include "Platform/Json.h"
#include "Platform/Task.h"
#include "Platform/ThisProgram.h"
#include "Providers/Cloud/CloudValues.h"

#include <QRegularExpression>
#include <QScopeGuard>
#include <QSysInfo>

using namespace std::chrono_literals;
using Result = CloudSession::Result;
using Kind = CloudStep::Kind;

static void require(bool holds, CloudFailure::Reason otherwise = CloudFailure::Rejected)
{
    if (!holds)
        throw CloudFailure(otherwise);
}

// Its tokens aren't kept until the user has confirmed.
static bool waitsForWord(const CloudStep &step)
{
    return step.kind == Kind::ConfirmRegistration || step.kind == Kind::ConfirmRestore;
}

std::shared_ptr<CloudSession> CloudSession::ofThisProgram(std::shared_ptr<CloudCredentials> credentials, const QUuid &installation)
{
    const QString &identifier = ThisProgram::facts().identifier, &version = ThisProgram::facts().version;
    const bool isPilot = identifier == "dev.pellar.app.hostedpilot";
    // The pilot needs no version and reports "dev"; the production program has to have one. Any
    // other identifier gets no session.
    require(isPilot || (identifier == "com.pellar.app" && !version.isEmpty()), CloudFailure::Unavailable);
    const CloudClient client(CloudValues::chosenAddress(), isPilot ? CloudClient::Service::Pilot : CloudClient::Service::Production);
    return std::make_shared<CloudSession>(client, std::move(credentials), CloudClient::text(installation), isPilot ? "dev" : version);
}

// `device_` goes with every new sign-in. `confirmation_` is the key under which the user's
// confirmation is sent, and `open` replaces it for each decision.
CloudSession::CloudSession(
    const CloudClient &client, std::shared_ptr<CloudCredentials> credentials, const QString &installation, const QString &version) :
    client_(client),
    credentials_(std::move(credentials)), device_({{"installation_id", "install_" + installation}, {"app_version", version},
                                              {"device_label", "Linux"}, {"os_version", QSysInfo::prettyProductName()}}),
    confirmation_(CloudClient::text(QUuid::createUuid()))
{
}

bool CloudSession::validHandle(const QString &handle)
{
    // 3 to 15 letters, digits or underscores, at least one of them a letter: "a_1" passes, "123"
    // and "ab" don't.
    static const QRegularExpression form("\\A(?=.*[A-Za-z])[A-Za-z0-9_]{3,15}\\z");
    return form.match(handle).hasMatch();
}

std::optional<QString> CloudSession::restorationDeadline() const
{
    // Has its own lock, so it can be asked while an action is under way.
    const std::lock_guard lock(mutex_);
    return restorationDeadline_;
}

void CloudSession::setRestorationDeadline(const std::optional<QString> &deadline)
{
    const std::lock_guard lock(mutex_);
    restorationDeadline_ = deadline;
}

// Comes back when no exchange of tokens is under way or the patience is over, and doesn't tell
// which. During an exchange the old token may be used up while the next isn't kept yet.
void CloudSession::finishExchange(BootClock::duration patience)
{
    std::unique_lock lock(mutex_);
    waitUntil(
        lock, exchanged_, [this] { return !isExchanging_; }, BootClock::now() + patience);
}

// Runs the work on a thread of its own behind the gate and waits here for the answer. `self` keeps
// the session alive until the thread is done. Whether the caller has stopped is asked once, when
// the turn comes; work that has begun gets a fresh context, so that a change of tokens isn't
// broken off halfway.
template <class Work>
std::invoke_result_t<Work> CloudSession::inTurn(Work work)
{
    using Value = std::invoke_result_t<Work>;
    const auto answer = std::make_shared<Channel<std::future<Value>>>();
    std::thread([self = shared_from_this(), answer, stop = WorkContext::current().stop, work = std::move(work)] {
        std::promise<Value> promise;
        std::future<Value> result = promise.get_future();
        self->gate_.run(
            [&] { fulfil(promise, WorkContext(), std::optional([&] { return stop.stop_requested() ? throw Cancelled() : work(); })); });
        // Sent only after the gate was left. A failure travels in the future and is thrown by
        // `get` in the caller's thread.
        answer->send(std::move(result));
    }).detach();
    return answer->receive()->get();
}

Result CloudSession::perform(const Action &action)
{
    // Takes no turn as a whole, since a generation can last minutes and would hold up all other
    // actions.
    if (const auto *work = std::get_if<Action::Work>(&action.what))
        return {this->work(work->work)};
    return inTurn([this, action] {
        const bool isOfFlow = std::holds_alternative<Action::Manage>(action.what) || std::holds_alternative<Action::SignOut>(action.what);
        // While a flow waits for an answer, only its own steps and signing out are let through.
        require(flow_.isIdle() || isOfFlow);
        try {
            return run(action);
        } catch (const CloudFailure &failure) {
            // Without a pair only the memory is emptied, and the token in the keyring stays for
            // another try. A pair past its time is reported as `Unavailable` and stays, to be
            // renewed by the next action that needs it. Any other is cleared, and so is one that
            // still waits for confirmation.
            if (failure.reason != CloudFailure::Expired)
                throw;
            // A sign-in that is kept, and couldn't be taken up yet, isn't what the service refused. Nor is one whose token only grew old
            // on the way, as when the computer slept.
            if (!pair_)
                forget();
            else if (!waitsForWord(decision_) && isDue())
                throw CloudFailure(CloudFailure::Unavailable);
            else
                clear();
            throw;
        }
    });
}

// Only an active member may have work done. The account goes along with the token, so that `work`
// notices when another one has signed in.
CloudSession::Permit CloudSession::permit()
{
    const QString access = signedIn();
    require(decision_.profile && decision_.profile->isActive());
    return {decision_.profile->accountId, access};
}

CloudOutcome CloudSession::work(const CloudWork &work)
{
    const auto permitted = [this] { return inTurn([this] { return permit(); }); };
    const Permit first = permitted();
    QString used = first.access;
    // Is called again whenever the client needs a token, so long work goes on with a renewed one.
    // `used` remembers the last token handed out.
    const CloudAccess access = [&] {
        const Permit now = permitted();
        // The work belongs to the account that began it; it isn't continued, or paid for, by the
        // next one.
        require(now.owner == first.owner, CloudFailure::Expired);
        return used = now.access;
    };
    try {
        return client_.work(work, first.owner, access);
    } catch (const CloudFailure &failure) {
        if (failure.reason != CloudFailure::Expired)
            throw;
        // The sign-in is cleared only if the refused token is still the current one and not yet
        // due. If it was renewed in the meantime, or another account has signed in, the failure
        // becomes `Unavailable` and the present sign-in stays.
        inTurn([this, used] {
            require(!pair_ || (pair_->access == used && !isDue()), CloudFailure::Unavailable); // the sign-in stands, with another token
            if (pair_)
                clear();
        });
        throw;
    }
}

Result CloudSession::run(const Action &action)
{
    return std::visit([this](const auto &what) { return run(what); }, action.what);
}

const QString &CloudSession::signedIn()
{
    require(pair_.has_value(), CloudFailure::Expired);
    if (isDue())
        rotate(QString(pair_->refresh));
    return pair_->access;
}

// The tokens of a sign-in, when they are of the kind that this service gives.
CloudSession::Pair CloudSession::pairOf(const CloudReply &reply) const
{
    const CloudValues &values = CloudValues::known();
    const QString access = reply.get<QString>("access"), refresh = reply.get<QString>("refresh");
    const bool isMember = privateMembership(), isProduction = client_.isProduction();
    // Each comparison works in both directions: a production token is refused in the pilot just as
    // a pilot token is in production, and likewise for membership.
    require(access.startsWith(isMember ? values.memberAccess : values.sandboxAccess) &&
            access.startsWith(values.productionAccess) == isProduction && refresh.startsWith(values.productionRotation) == isProduction &&
            refresh.startsWith(values.rotation) && refresh.startsWith(values.memberRotation) == isMember,
        CloudFailure::InvalidResponse);
    const std::optional<qint64> life = reply.find<qint64>("expiresIn");
    require(!life || (*life >= 60 && *life <= 86'400), CloudFailure::InvalidResponse);
    // Renewal is due a quarter of the life before its end, but at most 300 seconds: a life of 3600
    // gives 3300, one of 60 gives 45. Without a stated life it is 3300 too.
    return {access, refresh, life ? std::chrono::seconds(*life - std::min<qint64>(*life / 4, 300)) : 3300s};
}

// Empties only the memory. What the keyring holds stays, and `Resume` can take it up again.
void CloudSession::forget()
{
    setRestorationDeadline({});
    flow_ = {};
    pair_.reset();
    decision_ = {};
    challenge_.reset();
}

void CloudSession::clear()
{
    // The memory goes first, so that it is empty even if the keyring fails. Signing out relies on
    // this.
    forget();
    credentials_->replace({});
}

void CloudSession::rotate(const QString &token)
{
    const CloudValues &values = CloudValues::known();
    const auto refuse = [this] {
        clear();
        throw CloudFailure(CloudFailure::Expired);
    };
    // A token of the other service or membership is dropped without being sent.
    if (token.startsWith(values.memberRotation) != privateMembership() ||
        token.startsWith(values.productionRotation) != client_.isProduction())
        refuse();
    const auto mark = [this](bool isExchanging) {
        const std::lock_guard lock(mutex_);
        isExchanging_ = isExchanging;
        exchanged_.notify_all();
    };
    mark(true);
    // Runs on every way out, and after `install` when all goes well, so `finishExchange` also
    // waits until the new token has been handed to the keyring.
    const auto end = qScopeGuard([&] { mark(false); });
    credentials_->replace(token); // shows that the next one can be kept too: this one is worth nothing once it was used
    const HTTPRequest request = client_.makeRequest("POST", "auth", Json{{"op", "refresh"}, {"refresh", token}}, {});
    const HTTPResponse response = [&] {
        try {
            return client_.send(request);
        } catch (const CloudFailure &failure) {
            if (failure.reason != CloudFailure::Unavailable)
                throw;
            return client_.send(request); // the next token may be in an answer that was lost: if the service gives it again, then at once
        }
    }();
    const bool wasTooSlowOrBusy = response.status == 408 || response.status == 429;
    // These answers mean that the token itself is refused, so the sign-in ends: 401 does this,
    // while 429 or 503 go to `checked` and leave the kept token alone.
    if (response.status >= 400 && response.status <= 499 && !wasTooSlowOrBusy)
        refuse();
    install(pairOf(CloudClient::checked(response, "auth")));
}

// What brought these tokens can't be used again. So they hold for this run though the keyring doesn't take them yet, and `resume` tries
// that once more.
void CloudSession::install(const Pair &pair)
{
    pair_ = pair;
    refreshAt_ = BootClock::now() + pair.delay;
    credentials_->replace(pair.refresh);
}

// A new sign-in. One that came through a provider has to belong to an account.
Result CloudSession::open(const Pair &pair, bool linked)
{
    // Shows the device and the new token to the service, which says what comes next. No answer to
    // this counts as an expired sign-in.
    const CloudReply decision = [&] {
        try {
            return client_.request("POST", "session", device_, {.access = pair.access});
        } catch (const CloudFailure &) {
            throw CloudFailure(CloudFailure::Expired);
        }
    }();
    const std::optional<QString> next = decision.find<QString>("nextAction"), deadline = decision.find<QString>("restoreBefore");
    require(next.has_value(), CloudFailure::Expired);
    // One key for each decision: a confirmation that is tried again goes out under the same key.
    confirmation_ = CloudClient::text(QUuid::createUuid());
    if (next != "choose_account" && next != "confirm_restore") {
        require(next != "restricted", CloudFailure::Restricted);
        // Any other word is left to `accept`, which takes only the two that make a member.
        return accept(decision, pair);
    }
    const bool isNew = next == "choose_account";
    // A provider that no account knows doesn't lead to a new account; the user is told that it
    // isn't linked.
    require(!isNew || !linked, CloudFailure::Unlinked);
    // In production a restoration has to come with its deadline; the pilot may leave it out.
    require(isNew || !client_.isProduction() || !deadline.value_or("").isEmpty(), CloudFailure::InvalidResponse);
    if (!isNew)
        setRestorationDeadline(deadline);
    decision_ = {isNew ? Kind::ConfirmRegistration : Kind::ConfirmRestore};
    pair_ = pair; // not kept until the user has confirmed
    refreshAt_ = BootClock::now() + pair.delay;
    return {decision_};
}

Result CloudSession::accept(const CloudReply &decision, const Pair &pair)
{
    const QString next = decision.get<QString>("nextAction");
    // All is checked before anything is changed, so a bad answer leaves a waiting decision as it
    // was.
    require(decision.find<QString>("accountId") && (next == "complete_setup" || next == "ready"), CloudFailure::InvalidResponse);
    // Signed out by decision, but with a pair: if the profile can't be read now, `Resume`
    // recognizes this state and reads it again.
    decision_ = {};
    setRestorationDeadline({});
    install(pair);
    return profile();
}

// The decision changes only once the whole profile was read, so an answer with a missing member
// leaves the earlier one. Missing sign-in methods count as none.
Result CloudSession::member(const CloudReply &reply)
{
    CloudProfile profile{.accountId = reply.get<QString>("accountId"),
        .displayName = reply.find<QString>("displayName"),
        .handle = reply.find<QString>("handle"),
        .contactEmail = reply.find<QString>("contactEmail"),
        .status = reply.get<QString>("status"),
        .setupRemaining = reply.get<QStringList>("setupRemaining")};
    for (const CloudReply &method : reply.find<QList<CloudReply>>("authenticationMethods").value_or(QList<CloudReply>()))
        profile.authenticationMethods.append({.identityId = method.get<QString>("identityId"),
            .provider = method.get<QString>("provider"),
            .email = method.find<QString>("email")});
    decision_ = {Kind::Member, profile};
    return {decision_};
}

// Needs a pair. Any failure but an expired sign-in becomes `ProfilePending`: the user is signed
// in, and only the profile is still lacking.
Result CloudSession::profile()
{
    try {
        return member(client_.request("GET", "me", {}, {.access = pair_->access}));
    } catch (const CloudFailure &failure) {
        throw failure.reason == CloudFailure::Expired ? failure : CloudFailure(CloudFailure::ProfilePending);
    }
}

Result CloudSession::run(const Action::Login &login)
{
    // With private membership the text is passed on without a look at its form.
    require(!pair_ && (privateMembership() || CloudFlow::validAddress(login.address, false)));
    // A code for another address is void at once. One for the same address stays until the new
    // request has succeeded, so that it can still be entered if sending fails.
    if (challenge_ && challenge_->email != login.address)
        challenge_.reset();
    const CloudReply reply = client_.request("POST", "auth", Json{{"op", "login"}, {"email", login.address}});
    challenge_.reset();
    const QString reference = reply.get<QString>("reference");
    const std::optional<QString> verification = reply.find<QString>("verification");
    const std::optional<bool> paused = reply.find<bool>("enrollmentPaused");
    // Without this member it is a plain code. With it, the address is being enrolled, and the
    // reference has to be 64 hexadecimal digits.
    if (!verification) {
        challenge_ = Pending{login.address, reference};
        return {Result::Challenge{reference}};
    }
    static const QRegularExpression digits("\\A[0-9A-Fa-f]{64}\\z");
    require(verification == "email" && paused && digits.match(reference).hasMatch(), CloudFailure::InvalidResponse);
    challenge_ = Pending{login.address, reference, true};
    return {Result::EmailChallenge{reference, *paused}};
}

Result CloudSession::run(const Action::Verify &verify)
{
    require(!pair_); // a second click on a code that was right ends no sign-in
    // A pending code without an address is the one for signing out other devices and can't sign
    // anybody in.
    require(challenge_ && !challenge_->email.isEmpty(), CloudFailure::Expired);
    static const QRegularExpression digits("\\A([0-9]{6}|[0-9]{8})\\z");
    // While enrolling, a code that isn't 6 or 8 digits is wrong without asking the service. The
    // pending code stays, so the user can try again.
    require(!challenge_->enrollment || digits.match(verify.code).hasMatch(), CloudFailure::WrongCode);
    const CloudReply reply = client_.request(
        "POST", "auth", Json{{"op", "verify"}, {"email", challenge_->email}, {"reference", challenge_->reference}, {"code", verify.code}});
    // A code of 6 digits may confirm the address only. Such an answer has to send the user on to
    // sign in and must not bring tokens as well.
    if (challenge_->enrollment && verify.code.size() == 6 && reply.has("nextAction")) {
        require(
            reply.get<QString>("nextAction") == "sign_in" && !reply.has("access") && !reply.has("refresh"), CloudFailure::InvalidResponse);
        challenge_.reset();
        return {Result::EmailConfirmed()};
    }
    const Pair pair = pairOf(reply);
    // The code is used up by now, whatever becomes of the new sign-in.
    challenge_.reset();
    return open(pair, false);
}

Result CloudSession::run(const Action::Check &check)
{
    const QString &access = signedIn();
    require(validHandle(check.handle), CloudFailure::InvalidHandle);
    const CloudReply reply = client_.request("POST", "handles/check", Json{{"handle", check.handle}}, {.access = access});
    return {Result::Availability{reply.get<bool>("available")}};
}

Result CloudSession::run(const Action::Claim &claim)
{
    const QString &access = signedIn();
    require(validHandle(claim.handle), CloudFailure::InvalidHandle);
    return member(client_.request("PUT", "me/handle", Json{{"handle", claim.handle}}, {.access = access}));
}

Result CloudSession::run(const Action::Rename &rename)
{
    const QString &access = signedIn();
    // Counts code points, so an emoji that takes two units of UTF-16 is one of the 80. An empty
    // name is sent as null.
    require(rename.name.toUcs4().size() <= 80);
    const Json name = rename.name.isEmpty() ? Json() : Json(rename.name);
    return member(client_.request("PATCH", "me", Json{{"display_name", name}}, {.access = access}));
}

Result CloudSession::run(const Action::Manage &manage)
{
    // Needs neither a sign-in nor a request: the flow is dropped and the state told as it stands.
    if (std::holds_alternative<CloudAction::Cancel>(manage.action.what)) {
        flow_ = {};
        return {decision_};
    }
    // Either nobody is signed in, as when recovering an account, or a member whose profile is
    // known. A sign-in that waits for confirmation can't change the account.
    require(!pair_ || decision_.kind == Kind::Member);
    const QString access = pair_ ? signedIn() : QString();
    try {
        const CloudFlow::Outcome outcome = flow_.advance(manage.action, client_, access);
        if (const auto *login = std::get_if<CloudFlow::Login>(&outcome)) {
            // The provider's sign-in takes the place of a code that was sent by e-mail. `true`
            // keeps `open` from offering a new account.
            challenge_.reset();
            return open(pairOf(login->pair), true);
        }
        if (const auto *prompt = std::get_if<CloudPrompt>(&outcome))
            return {*prompt};
        if (const auto *issued = std::get_if<CloudFlow::RecoveryCode>(&outcome))
            return {Result::RecoveryCode{issued->code}};
        if (const auto *exit = std::get_if<CloudExit>(&outcome)) {
            // The account was left, so its tokens go from the keyring too.
            clear();
            return {*exit};
        }
        // Only `Reload` and `Back` are left, and both are answered with the profile read anew.
        require(pair_.has_value(), CloudFailure::Expired);
        return profile();
    } catch (const CloudFailure &failure) {
        // After an uncertain change the sign-in is given up, the kept token included. Other
        // failures go to `perform` as they are.
        if (failure.reason == CloudFailure::UncertainChange)
            clear();
        throw;
    }
}

Result CloudSession::run(const Action::Work &)
{
    // Is here because `std::visit` needs an overload for each kind of action; `perform` has
    // already dealt with this one.
    throw CloudFailure(CloudFailure::Rejected); // has no turn of its own
}

Result CloudSession::run(const Action::SignOutOthers &others)
{
    const QString &access = signedIn();
    // Takes only a code requested for this purpose, which is known by its empty address.
    require(challenge_ && challenge_->email.isEmpty());
    const CloudReply proved = client_.request("POST", "auth",
        Json{{"op", "prove"}, {"target", "others"}, {"code", others.code}, {"reference", challenge_->reference}}, {.access = access});
    const QString proof = proved.get<QString>("proof");
    // The code has been turned into a proof and is used up. If the next request fails, a new code
    // is needed.
    challenge_.reset();
    const CloudReply revoked = client_.request("POST", "me/sessions/revoke-others", {}, {.access = access, .approval = proof});
    return {Result::SignedOutOthers{revoked.get<qint64>("revokedCount")}};
}

Result CloudSession::run(const Action::Resume &)
{
    if (pair_ && !waitsForWord(decision_))
        credentials_->replace(pair_->refresh); // which may have been refused the last time
    // A known decision is told again without asking the service.
    if (pair_ && decision_.kind != Kind::SignedOut)
        return {decision_};
    if (pair_) {
        // Signed in, but without a profile: the token is renewed if it is due, and the profile
        // read below.
        signedIn(); // it may have grown old since the profile couldn't be read
    } else {
        const std::optional<QString> token = credentials_->load();
        if (!token)
            return {decision_};
        // The keyring holds only the refresh token, so an exchange has to bring the access token
        // first.
        rotate(*token);
    }
    return profile();
}

Result CloudSession::run(const Action::Confirm &)
{
    require(pair_ && waitsForWord(decision_));
    // A copy, since `accept` writes to `pair_`. The token is used as it is and not through
    // `signedIn`, whose renewal would put it into the keyring before the account is confirmed.
    const Pair pair = *pair_;
    const QString path = decision_.kind == Kind::ConfirmRegistration ? "accounts" : "me/restore";
    return accept(client_.request("POST", path, Json{{"confirm", true}}, {.access = pair.access, .key = confirmation_}), pair);
}

Result CloudSession::run(const Action::Reload &)
{
    if (!pair_)
        return run(Action::Resume());
    signedIn();
    return profile();
}

Result CloudSession::run(const Action::SignOut &)
{
    // Both are noted before `clear` empties them, as the service is told afterwards.
    const std::optional<Pair> pair = pair_;
    const bool isConfirmed = !waitsForWord(decision_);
    bool isForgotten = true;
    try {
        clear();
    } catch (const std::exception &) {
        // A keyring that fails doesn't keep the service from being told; the failure is reported
        // at the end.
        isForgotten = false;
    }
    const auto tell = [&] {
        // Nobody was signed in, or the sign-in was never confirmed and private membership doesn't
        // ask for it to be ended: then there is nothing to tell.
        if (!pair || !(privateMembership() || isConfirmed))
            return true;
        const auto isTold = [&](const QString &method, const QString &path, const std::optional<Json> &body, const QString &access) {
            try {
                client_.request(method, path, body, {.access = access});
                return true;
            } catch (const CloudFailure &) {
                return false;
            }
        };
        const std::optional<Json> body = privateMembership() ? std::optional(Json{{"refresh", pair->refresh}}) : std::nullopt;
        // Revoking by the refresh token is tried only when ending the session by the access token
        // has failed. Either is enough.
        return isTold("DELETE", "session", body, pair->access) ||
            isTold("POST", "auth", Json{{"op", "revoke"}, {"refresh", pair->refresh}}, {});
    };
    const bool isTold = tell();
    // If both went wrong, the keyring is named, since a token may still be in it.
    require(isForgotten, CloudFailure::Storage);
    require(isTold, CloudFailure::LocalSignOut);
    return {decision_};
}

Result CloudSession::run(const Action::Devices &)
{
    const QString &access = signedIn();
    // Only a production member has this list. One entry that lacks a member makes the whole answer
    // invalid.
    require(client_.isProduction() && decision_.kind == Kind::Member);
    const CloudReply reply = client_.request("GET", "me/sessions", {}, {.access = access});
    Result::Devices devices{.more = reply.get<bool>("more")};
    for (const CloudReply &device : reply.get<QList<CloudReply>>("items"))
        devices.items.append({.current = device.get<bool>("current"),
            .deviceLabel = device.get<QString>("deviceLabel"),
            .lastActivityAt = device.get<QString>("lastActivityAt"),
            .expiresAt = device.get<QString>("expiresAt")});
    return {devices};
}

Result CloudSession::run(const Action::RequestSignOutOthers &)
{
    const QString &access = signedIn();
    const QString reference =
        client_.request("POST", "auth", Json{{"op", "step_up"}, {"target", "others"}}, {.access = access}).get<QString>("reference");
    // The empty address sets this code apart from one for signing in: `SignOutOthers` asks for it
    // and `Verify` refuses it.
    challenge_ = Pending{{}, reference};
    return {Result::Challenge{reference}};
}
