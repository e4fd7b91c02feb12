/*
 * Carries out one action of the account at a time and turns what comes back into what the views
 * show. The work handed to submit ends in one of two ways: a result goes to take, which for a step
 * or a prompt goes on to show, and a failure goes to report, which picks a sentence and often
 * another page. The form's state, above all operation_ and asked_, lasts across several actions,
 * since one change of the account may need a chain of prompts. clearForm ends such a chain, so
 * whatever is still needed from the form has to be read before it runs.
 */
#include "Account/CloudAccount.h"
#include "Platform/Preferences.h"
#include "Platform/Wording.h"

using Result = CloudSession::Result;

// Joins several lambdas into one object whose call operator is overloaded, so std::visit picks the
// case by the type that the variant holds. There is no catch-all among the cases below: a type
// newly added to the result needs a case of its own.
template <class... Cases>
struct Overloaded : Cases... {
    using Cases::operator()...;
};

// Leads to a page of the payment service.
static bool isBilling(const CloudSession::Action &action)
{
    // get_if gives null for an action of another kind, so what follows has to test the pointer
    // first.
    const auto *work = std::get_if<CloudSession::Action::Work>(&action.what);
    return work &&
        (std::holds_alternative<CloudWork::Checkout>(work->work.what) || std::holds_alternative<CloudWork::Portal>(work->work.what));
}

// Tells an answer to a prompt from the other steps of a change, such as sending a code or going
// back. An answer alone can complete a change or break it off.
static bool isAnswer(const CloudSession::Action &action)
{
    const auto *manage = std::get_if<CloudSession::Action::Manage>(&action.what);
    return manage && std::holds_alternative<CloudAction::Answer>(manage->action.what);
}

// The service takes only one answer to a code. After a wrong one it offers to send the next, as if nothing had been said.
static bool wasWrong(const CloudSession::Action &action, CloudPrompt::Kind asked, CloudPrompt::Kind now)
{
    using Kind = CloudPrompt::Kind;
    const auto *manage = std::get_if<CloudSession::Action::Manage>(&action.what);
    const auto *answer = manage ? std::get_if<CloudAction::Answer>(&manage->action.what) : nullptr;
    if (!answer || answer->text.size() != 8) // a shorter one confirms a new address, and another is needed then
        return false;
    // Each pair is a page that takes a code and the page that offers the next code for the same
    // purpose. Going from Verification to Approve therefore means a wrong code, while going from
    // RecoveryLogin to SendContact is progress and reports nothing.
    return (asked == Kind::Verification && now == Kind::Approve) || (asked == Kind::RecoveryLogin && now == Kind::SendLogin) ||
        (asked == Kind::RecoveryContact && now == Kind::SendContact);
}

void CloudAccount::submit(const Action &action)
{
    // A second click while an action runs is dropped, not queued. Without a session there is
    // nobody to carry it out.
    if (busy() || !session_)
        return;
    asking_ = {}; // the user was quicker
    set_busy(true);
    set_problem({});
    set_message({});
    if (std::holds_alternative<Action::Check>(action.what))
        set_checked({});
    // The action already carries what was typed, so the secrets can leave the form before the work
    // starts. After a failure they have to be typed again.
    set_code({});
    set_secret({});
    set_confirmation({});
    // A watch over an earlier payment page ends here and its visit is forgotten. Otherwise the
    // checkBilling that follows success could take up the old visit.
    if (isBilling(action)) {
        billing_ = {};
        studio()->billingVisit.reset();
    }
    // The work captures copies of the worker and the action, not the account, whose properties
    // belong to the main thread. An empty result means that Work was done, for which there is
    // nothing to take.
    const auto work = [worker = worker(), action]() -> std::optional<Result> {
        const auto *work = std::get_if<Action::Work>(&action.what);
        if (!work)
            return worker.session->perform(action);
        worker.run(work->work);
        return {};
    };
    // busy stays set until the result has been taken or reported, so a submit made from in there
    // would be passed over.
    submitted_ = Errand(work, [this, action](std::future<std::optional<Result>> done) {
        studio()->endGenerating();
        try {
            if (const std::optional<Result> result = done.get())
                take(*result, action);
            else if (isBilling(action))
                checkBilling(BillingTrigger::Background);
        } catch (const CloudFailure &failure) {
            // This covers what the work threw, which the future throws again in get, as well as
            // what take itself throws.
            report(failure, action);
        } catch (const Cancelled &) {
            // The sign-in ended meanwhile.
        } catch (const std::exception &) {
            // An unforeseen exception counts as Rejected, for which sentence has just the general
            // wording.
            report(CloudFailure::Rejected, action);
        }
        set_busy(false);
        // Once true it stays true here. At first it waits while isLooking_ is set, because take
        // may just have begun to read the catalog.
        set_isReady(isReady() || !isLooking_);
    });
}

void CloudAccount::login()
{
    set_email(email().trimmed().toLower());
    submit({Action::Login{email()}});
}

void CloudAccount::verify()
{
    // The page tells what the code is for: take shows Security to somebody who is signed in, and
    // Verify to anybody else.
    if (page() == Page::Security)
        submit({Action::SignOutOthers{code()}});
    else
        submit({Action::Verify{code()}});
}

void CloudAccount::cancelChallenge()
{
    // Nothing is sent to the service; this just leaves the page. It has to wait for a running
    // action, whose result could otherwise bring the page back. The typed e-mail stays for another
    // attempt.
    if (busy())
        return;
    set_page(signedIn() ? Page::Account : Page::Email);
    set_enrollmentCode(false);
    set_code({});
    set_reference({});
    set_problem({});
    set_message({});
}

void CloudAccount::take(const Result &result, const Action &action)
{
    // Both kinds of challenge end on a page for a code. The enrollment flag also decides which
    // advice sentence gives after a wrong one.
    const auto ask = [this](const QString &reference, bool isEnrollment) {
        set_enrollmentCode(isEnrollment);
        set_reference(reference);
        set_page(signedIn() ? Page::Security : Page::Verify);
    };
    std::visit(Overloaded{
                   [&](const CloudStep &step) { take(step, action); },
                   [&](const Result::EmailChallenge &challenge) {
                       ask(challenge.reference, true);
                       if (challenge.paused)
                           set_problem("New sign-ups are paused. Existing members can still sign in.");
                   },
                   [&](const Result::Challenge &challenge) { ask(challenge.reference, false); },
                   [&](const CloudPrompt &prompt) {
                       // exchange stores the new kind and hands the previous one to wasWrong in
                       // the same step. asked_ must be updated at each prompt, or the next
                       // comparison would start from an older page.
                       if (wasWrong(action, std::exchange(asked_, prompt.kind), prompt.kind))
                           set_problem(sentence(CloudFailure::WrongCode));
                       show(prompt);
                   },
                   [&](const CloudExit &exit) { take(exit); },
                   [&](const Result::RecoveryCode &issued) {
                       // clearForm wipes issuedCode too, so the new code can be set only after it.
                       clearForm();
                       set_issuedCode(issued.code);
                       set_page(Page::Saved);
                   },
                   [&](const Result::Availability &availability) {
                       const auto *check = std::get_if<Action::Check>(&action.what);
                       // The handle may have been edited while the service was asked. If "ana" was
                       // checked and "anab" stands there now, the answer is dropped and checked
                       // stays empty, as submit left it.
                       if (!check || check->handle != handle())
                           return;
                       set_checked(availability.isFree ? check->handle : QString());
                       if (availability.isFree)
                           set_message('@' + check->handle + " is available.");
                       else
                           set_problem("That handle is taken. Try another.");
                   },
                   [&](const Result::SignedOutOthers &others) {
                       // The list still names the devices that were just signed out, so it has to
                       // be read anew.
                       set_devices({});
                       set_page(Page::Account);
                       set_reference({});
                       set_message(others.count ? "Signed out of all other sessions." : "No other sessions were open.");
                   },
                   [&](const Result::EmailConfirmed &) {
                       // clearForm leaves the e-mail alone, so the user can go on with the address
                       // that was just confirmed.
                       clearForm();
                       set_page(Page::Email);
                       set_message("Email verified. Continue to request a sign-in code. You may need to wait a minute.");
                   },
                   [&](const Result::Devices &devices) {
                       set_hasMoreDevices(devices.more);
                       set_devices(devices.items);
                   },
                   [](const CloudOutcome &) {},
               },
        result.what);
    // A rename that failed has thrown and gone to report, so it doesn't get here.
    if (std::holds_alternative<Action::Rename>(action.what))
        set_message("Display name saved.");
}

void CloudAccount::take(const CloudStep &step, const Action &action)
{
    // show calls clearForm, which empties operation_, so this has to be read first.
    const bool hadOperation = !operation_.isEmpty();
    const bool isRestore = step.kind == CloudStep::Kind::ConfirmRestore;
    // For the other kinds of step the deadline is emptied, so that none is left over from an
    // earlier sign-in.
    set_restoreBy(isRestore ? restorationDeadline(session_->restorationDeadline().value_or("")) : QString());
    show(step);
    // The studio is asked after show, which calls useStudio when another account has signed in. A
    // catalog that is already there isn't read again.
    if (page() == Page::Account && !studio()->catalog())
        look();
    // Without an operation under way, as after a recovery, the answer led to a sign-in and not to
    // a titled change, so nothing is confirmed.
    if (isAnswer(action) && signedIn() && hadOperation)
        set_message("Account updated.");
}

void CloudAccount::take(const CloudExit &exit)
{
    show(CloudStep());
    // An exit that is no deletion is a changed sign-in address. A deletion with a deadline can
    // still be undone; without one, the status decides between the last two sentences.
    const auto *deletion = std::get_if<CloudExit::Deletion>(&exit.what);
    if (!deletion)
        set_message("Sign-in email changed. Sign in with the new address.");
    else if (deletion->deadline)
        set_message("Deletion scheduled. Sign in and restore before " + restorationDeadline(*deletion->deadline) + '.');
    else
        set_message(deletion->status == "DELETING" ? "Permanent deletion started." : "Deletion is processing.");
}

// Puts the whole account into the state that a step names. The form is wiped first for each kind,
// which ends a change that was under way.
void CloudAccount::show(const CloudStep &step)
{
    clearForm();
    set_checked({});
    switch (step.kind) {
    case CloudStep::Kind::SignedOut:
        set_devices({});
        set_profile({});
        useStudio({});
        set_email({});
        set_handle({});
        set_name({});
        set_page(Page::Email);
        break;
    case CloudStep::Kind::ConfirmRegistration:
        set_page(Page::Register);
        break;
    case CloudStep::Kind::ConfirmRestore:
        set_page(Page::Restore);
        break;
    case CloudStep::Kind::Member:
        // Compared before the profile is replaced. A reload of the same account keeps its studio,
        // with the catalog and the prompt in it; another account gets its own. A Member step must
        // carry a profile, since it is read unchecked. This is the last case because a label after
        // the constant wouldn't compile without braces.
        const bool isNew = !profile() || profile()->accountId != step.profile->accountId;
        set_profile(step.profile);
        if (isNew)
            useStudio(step.profile->accountId);
        // What is stored is the refusal, so the hosted models are on for an account that hasn't
        // set the flag.
        set_cloudEnabled(!Preferences::shared().flag(preference() + ".disable"));
        set_name(step.profile->displayName.value_or(""));
        // A member whose setup still lacks a handle is led to choose one before the account is
        // shown.
        set_page(step.profile->setupRemaining.contains("handle") ? Page::Handle : Page::Account);
        break;
    }
    syncModels();
}

// An empty provider is named Google as well; a third provider would need a case here.
static QString providerName(const std::optional<CloudProvider> &provider)
{
    return provider == CloudProvider::Apple ? "Apple" : "Google";
}

// Leaves the form alone, unlike the show for a step: operation_ and isDestructive_ must last from
// Approve to Verification, and the typed addresses are needed for the words.
void CloudAccount::show(const CloudPrompt &prompt)
{
    using Kind = CloudPrompt::Kind;
    set_reference(prompt.reference);
    // Starts as a page that takes a code. offer turns it into one that has a code sent, and
    // Statement replaces it altogether.
    CloudChallenge challenge{.wantsCode = true, .title = "Verify email", .action = "Verify"};
    const auto offer = [&](const QString &title, const QString &address) {
        challenge.wantsCode = false;
        challenge.title = title;
        challenge.words = "Request a fresh code for " + address + ". Allow a minute between codes to the same address.";
        challenge.action = "Request Code";
    };
    switch (prompt.kind) {
    case Kind::Destination:
    case Kind::RecoveryLogin:
        break;
    case Kind::RecoveryContact:
        challenge.title = challenge.action = "Complete recovery";
        break;
    case Kind::Verification:
        challenge.title = challenge.action = operation_;
        challenge.isDestructive = isDestructive_;
        break;
    case Kind::Statement: {
        const QString name = providerName(prompt.provider);
        challenge = {.wantsStatement = true,
            .title = name + " test identity",
            .words = "Enter “" + name.toLower() + "” in the sandbox console, paste the nonce, then paste the offline statement here.",
            .action = "Continue"};
        break;
    }
    case Kind::Approve:
        offer(operation_, loginAddress().isEmpty() ? "your sign-in email" : loginAddress());
        break;
    case Kind::SendLogin:
        offer("Verify sign-in email", destination());
        break;
    case Kind::SendContact:
        offer("Verify contact email", customer() ? destination() : mailbox());
        break;
    }
    // Waits until the switch is done, because the kinds that don't take a code have brought their
    // own words.
    if (challenge.wantsCode)
        challenge.words = customer() ? "Enter the code from your latest verification email."
            : isHosted() ? "Enter the eight-digit code from your latest verification email. If it expires, go back and request a new code."
                         : "Choose “code” in the sandbox console and paste the reference. The code expires in five minutes.";
    challenge.isEnrollment = prompt.kind == Kind::RecoveryLogin;
    challenge.isRecovery = QList{Kind::RecoveryLogin, Kind::RecoveryContact, Kind::SendLogin, Kind::SendContact}.contains(prompt.kind);
    set_challenge(challenge);
    set_page(Page::Challenge);
}

// Email, handle and name stay, as do message and problem; callers that need those emptied do it
// themselves.
void CloudAccount::clearForm()
{
    set_enrollmentCode(false);
    set_issuedCode({});
    set_destination({});
    set_mailbox({});
    set_secret({});
    set_confirmation({});
    operation_.clear();
    isDestructive_ = false;
    set_reference({});
    set_code({});
}

QString CloudAccount::sentence(const CloudFailure &failure) const
{
    switch (failure.reason) {
    case CloudFailure::RateLimited:
        return "Please wait " + QString::number(failure.seconds) + " seconds before trying again.";
    case CloudFailure::Unavailable:
        return isHosted() ? "Can’t reach Pellar Cloud. Check your connection and try again."
                          : "Can’t reach the local Pellar Cloud service. Check that it’s running.";
    case CloudFailure::Expired:
        return "Your session ended. Sign in again.";
    case CloudFailure::WrongCode:
        return enrollmentCode() ? "That code didn’t work. Select Resend to get a new code."
                                : "That code didn’t work. Check the digits or request a new code.";
    case CloudFailure::HandleTaken:
    case CloudFailure::InvalidHandle:
        return "That handle isn’t available. Choose another.";
    case CloudFailure::UncertainChange:
        return "The change couldn’t be confirmed. Sign in to check your account before trying again.";
    case CloudFailure::InvalidRecovery:
        return "This recovery code is invalid or has already been used.";
    case CloudFailure::Unlinked:
        return "That test identity isn’t linked. Sign in by email to link it.";
    case CloudFailure::Conflict:
        return "This change conflicts with an existing account or method. Refresh and try again.";
    case CloudFailure::CheckoutPending:
        return "Your account is still active. Finish checkout in Stripe or wait for it to expire. Then refresh Usage & services before "
               "trying deletion again.";
    case CloudFailure::NeedsEmail:
        return "Sign out and sign in by email to verify this change.";
    case CloudFailure::ProfilePending:
        return "Your account couldn’t be loaded.";
    case CloudFailure::Restricted:
        return "This account is restricted.";
    case CloudFailure::Storage:
        // Without a keychain object it can't be told whether a keyring exists, so the advice is to
        // unlock it.
        return keychain_ && keychain_->isMissing() ? "Pellar Cloud keeps your sign-in in a " KEY_KEEPER ", and this " MACHINE " has none."
                                                   : "Your " KEY_KEEPER " couldn’t update this session. Unlock it and try again.";
    case CloudFailure::LocalSignOut:
        return "Signed out on this " MACHINE ". The server couldn’t confirm sign-out.";
    default:
        return "This request couldn’t be completed. Please try again.";
    }
}

void CloudAccount::report(const CloudFailure &failure, const Action &action)
{
    // Both are read before show can reset the form and change the studio, with which the typed
    // prompt would be lost.
    const QString sentence = this->sentence(failure), typed = studio()->prompt();
    const bool asksWho = std::holds_alternative<Action::Resume>(action.what) || std::holds_alternative<Action::Reload>(action.what);
    switch (failure.reason) {
    case CloudFailure::Expired:
    case CloudFailure::UncertainChange:
    case CloudFailure::LocalSignOut:
        show(CloudStep());
        break;
    case CloudFailure::Storage:
        show(CloudStep());
        // Has to follow show, which chooses a page of its own.
        set_page(Page::Locked);
        break;
    case CloudFailure::HandleTaken:
    case CloudFailure::InvalidHandle:
        set_checked({});
        break;
    case CloudFailure::ProfilePending:
        set_page(Page::Reconnect);
        break;
    default:
        // If the service can't be reached on Resume and no profile is known, the page becomes
        // Reconnect. With a profile the page stays, and just the problem is shown.
        if (asksWho && !profile()) // a sign-in is kept, or nothing would have been asked
            set_page(Page::Reconnect);
        break;
    }
    set_problem(sentence);
    if (failure.reason != CloudFailure::LocalSignOut)
        studio()->set_prompt(typed); // the next sign-in finds it

    const bool mayTryAgain = failure.reason == CloudFailure::WrongCode || failure.reason == CloudFailure::RateLimited;
    // An answer that failed for another reason can't simply be repeated, so the change is broken
    // off. The page is tested because the switch above may already have left the challenge.
    if (isAnswer(action) && page() == Page::Challenge && !mayTryAgain) {
        if (challenge().wantsStatement && failure.reason == CloudFailure::Rejected)
            set_problem("The offline statement was rejected. Start again with a new nonce.");
        set_page(Page::Interrupted);
    }
    // One attempt per code: even a wrong code leads back to the account, where a new one has to be
    // requested. If the sign-in ended, the page has changed and is left as it is.
    if (std::holds_alternative<Action::SignOutOthers>(action.what) && page() == Page::Security) {
        set_page(Page::Account);
        set_reference({});
    }
}
