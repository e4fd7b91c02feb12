/*
 * Keeps a sign-in's token as one keyring entry and reports keyring trouble as a Storage failure.
 * load() and replace() both work through attempt(), which also records whether the keyring was
 * missing.
 */
#include "Account/CloudKeychain.h"

#include "Platform/SecretStore.h"
#include "Platform/ThisProgram.h"
#include "Providers/Cloud/CloudValues.h"

static const QString account = "refresh";

std::shared_ptr<CloudKeychain> CloudKeychain::ofThisProgram()
{
    const QUrl address = CloudValues::chosenAddress();
    // The known address adds nothing to the entry's name; another one adds a space and itself, so
    // each address has its own token.
    const QString place = address == QUrl(CloudValues::known().address) ? QString() : ' ' + address.toString();
    return std::make_shared<CloudKeychain>(ThisProgram::facts().identifier + ".membership" + place);
}

static CloudFailure refused()
{
    return CloudFailure(CloudFailure::Storage);
}

template <class Work>
auto CloudKeychain::attempt(Work work)
{
    // Reset on each attempt, so the flag tells of the latest one only.
    isMissing_ = false;
    try {
        return work();
    } catch (const SecretStore::Missing &) {
        isMissing_ = true;
    } catch (const Failure &) {
        // It is locked, or out of order.
    }
    throw refused();
}

std::optional<QString> CloudKeychain::load()
{
    return attempt([this]() -> std::optional<QString> {
        const QMap<QString, SecretStore::Secret> secrets = SecretStore::find(service_);
        const auto found = secrets.constFind(account);
        if (found == secrets.cend())
            return {};
        const QString token = QString::fromUtf8(found->contents());
        // Contents with another beginning are a failure, not an empty result, which would mean
        // that there is no entry.
        if (!token.startsWith(CloudValues::known().rotation))
            throw refused();
        return token;
    });
}

void CloudKeychain::replace(const std::optional<QString> &token)
{
    attempt([&] {
        if (token)
            SecretStore::write(
                service_, account, service_.contains("hostedpilot") ? "Pellar Cloud · Hosted pilot" : "Pellar Cloud", token->toUtf8());
        else
            SecretStore::remove(service_, account);
    });
}
