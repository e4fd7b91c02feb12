/*
 * Lends the hosted models to the user's agents while the account allows it, and submits the
 * requests of the cloud page. syncModels() installs a route whose callback is runModel(), which
 * gets its worker through the main thread and posts what it learns back there. The route carries
 * its owner's id, and workerFor() and heed() compare it with the present sign-in, since that can
 * change while work is under way.
 */
#include "Account/CloudAccount.h"
#include "Platform/Preferences.h"
#include "Providers/AddedModels.h"
#include "Providers/Cloud/CloudRouting.h"

#include <QScopeGuard>

QString CloudAccount::preference() const
{
    return "PellarCloudModels." + (profile() ? profile()->accountId : QString());
}

void CloudAccount::setCloudEnabled(bool isEnabled)
{
    if (!signedIn() || busy() || isEnabled == cloudEnabled())
        return;
    // The flag is set before syncModels(), which reads it to open or close the route.
    set_cloudEnabled(isEnabled);
    Preferences::shared().set(preference() + ".disable", !isEnabled);
    if (!isEnabled)
        Preferences::shared().remove(preference());
    syncModels();
    if (isEnabled)
        refresh();
}

// Opens the way to the hosted models exactly while the account has them and the user wants them.
void CloudAccount::syncModels()
{
    // signedIn() is tested before the profile is used. A catalog left from another account opens
    // no route, because its rights name a different id.
    const std::optional<CloudCatalog> &catalog = studio()->catalog();
    const bool hasModels =
        signedIn() && cloudEnabled() && catalog && catalog->active() && catalog->rights.accountId == profile()->accountId;
    const QPair<QString, QList<CloudService>> route = hasModels && !catalog->services.isEmpty()
        ? QPair(profile()->accountId, catalog->services)
        : QPair(QString(), QList<CloudService>());
    // An unchanged route is left alone, so modelRevision moves only when the route does. Without
    // services the pair is empty, the same as when the models are turned off.
    if (route == route_)
        return;
    route_ = route;
    if (route.first.isEmpty())
        CloudRouting::clear(AddedModels::file());
    else
        CloudRouting::install(route.first, route.second, preference(), AddedModels::file(),
            [self = QPointer(this), turns = turns_, owner = route.first](
                const CloudWork &work) { return runModel(self, turns, owner, work); });
    set_modelRevision(modelRevision() + 1);
}

// For an agent of the owner; nobody else's models are lent to it.
CloudWorker CloudAccount::workerFor(const QString &owner) const
{
    if (!session_ || !signedIn() || profile()->accountId != owner || !cloudEnabled())
        throw CloudFailure(CloudFailure::Expired);
    return worker();
}

CloudOutcome CloudAccount::runModel(
    const QPointer<CloudAccount> &account, const std::shared_ptr<CloudWorker::Turns> &turns, const QString &owner, const CloudWork &work)
{
    // Account state is touched on the main thread only. A destroyed account and a changed sign-in
    // both end in Expired.
    const auto worker = [&] {
        return MainThread::get(
            [account, owner] { return account ? account->workerFor(owner) : throw CloudFailure(CloudFailure::Expired); });
    };
    const auto inAccount = [&](auto change) {
        MainThread::later([account, change] {
            if (account)
                change(*account);
        });
    };
    try {
        const auto *generation = std::get_if<CloudWork::Generate>(&work.what);
        if (!generation) {
            bool isHere = false;
            // The guard also runs when perform() throws; isHere is then still false, and the
            // studio learns that the picture didn't come.
            const auto note = qScopeGuard([&] {
                if (std::holds_alternative<CloudWork::Preview>(work.what))
                    inAccount([isHere](CloudAccount &account) { account.studio()->noteFetch(isHere); });
            });
            const CloudOutcome outcome = worker().perform(work);
            isHere = true;
            return outcome;
        }
        const bool isPicture = generation->input.service == CloudService::ImageGeneration;
        // The worker is asked for within the turn, not before it, so the sign-in is checked again
        // after the wait. A generation takes a turn among the agents first, then one among all.
        const auto make = [&] { return isPicture ? worker().makePicture(work) : worker().perform(work); };
        const CloudOutcome outcome = turns->agents.run([&] { return turns->all.run(make); });
        inAccount([owner](CloudAccount &account) { // what is left of the allowance; nobody waits for that
            if (account.signedIn() && account.profile()->accountId == owner) // or it would disturb the next sign-in
                account.look();
        });
        return outcome;
    } catch (const CloudFailure &failure) {
        inAccount([failure, owner](CloudAccount &account) { account.heed(failure, owner); });
        throw;
    } catch (const Cancelled &) {
        throwIfCancelled();
        throw CloudFailure(CloudFailure::Expired); // nobody stopped it: the user has signed out meanwhile
    }
}

// What an agent's work found out about the account.
void CloudAccount::heed(const CloudFailure &failure, const QString &owner)
{
    if (!signedIn() || profile()->accountId != owner)
        return;
    // Once the user has turned the models off, workerFor() throws Expired as a matter of course,
    // so that isn't reported.
    if (failure.reason == CloudFailure::UsageUnavailable || failure.reason == CloudFailure::Restricted)
        look();
    else if ((failure.reason == CloudFailure::Expired && cloudEnabled()) || failure.reason == CloudFailure::Storage)
        report(failure, {Action::Work{{CloudWork::Refresh()}}});
}

void CloudAccount::generate()
{
    if (busy() || !signedIn() || !studio()->canGenerate())
        return;
    // The text is handed over to the main thread, and the QPointer drops it if the studio is gone
    // by then.
    const auto show = [studio = QPointer(studio())](const QString &text) {
        MainThread::later([=] {
            if (studio)
                studio->showProgress(text);
        });
    };
    // beginGenerating() clears the old output and takes the attachment away, so it may run only
    // after the checks above.
    submit({Action::Work{{CloudWork::Generate{studio()->beginGenerating(), QUuid::createUuid(), show}}}});
}

void CloudAccount::inspect()
{
    if (const std::optional<QUuid> &pending = studio()->pending())
        submit({Action::Work{{CloudWork::Inspect{*pending}}}});
}

void CloudAccount::removeImage()
{
    if (const std::optional<QString> file = studio()->output())
        submit({Action::Work{{CloudWork::Remove{*file}}}});
}
