#include "Providers/Cloud/CloudFlow.h"

#include "Platform/Json.h"
#include "Providers/Cloud/CloudValues.h"

#include <QCryptographicHash>
#include <QRegularExpression>

static void require(bool holds, CloudFailure::Reason otherwise = CloudFailure::Rejected)
{
    if (!holds)
        throw CloudFailure(otherwise);
}

// Once the service has been asked to change the account, a lost or odd answer doesn't tell whether it did.
template <class Work>
static auto changing(Work work) -> decltype(work())
{
    try {
        return work();
    } catch (const CloudFailure &failure) {
        const bool isUncertain =
            failure.reason == CloudFailure::Reason::Unavailable || failure.reason == CloudFailure::Reason::InvalidResponse;
        throw isUncertain ? CloudFailure(CloudFailure::Reason::UncertainChange) : failure;
    }
}

bool CloudFlow::validAddress(const QString &address, bool hosted)
{
    const QStringList pieces = address.split('@');
    return pieces.size() == 2 && !pieces[0].isEmpty() &&
        (hosted ? pieces[1].contains('.') : pieces[1] == CloudValues::known().sandboxMail) && address.toUtf8().size() <= 320 &&
        std::ranges::none_of(address, [](QChar character) { return character.isSpace(); });
}

CloudFlow::Outcome CloudFlow::advance(const CloudAction &action, const CloudClient &client, const QString &access)
{
    if (std::holds_alternative<CloudAction::Cancel>(action.what)) {
        pending_ = Idle();
        return Back();
    }
    if (std::holds_alternative<CloudAction::Send>(action.what))
        return send(client, access);
    const auto *given = std::get_if<CloudAction::Answer>(&action.what);
    if (!given)
        return begin(action, client, access);
    try {
        return answer(given->text, client, access);
    } catch (const CloudFailure &failure) {
        // The production service takes only one answer to each code.
        if (failure.reason != CloudFailure::WrongCode || !client.isProduction())
            throw;
        if (auto *approval = std::get_if<Approval>(&pending_)) {
            approval->reference.clear();
            return CloudPrompt{CloudPrompt::Kind::Approve};
        }
        if (auto *recovery = std::get_if<Recovery>(&pending_)) {
            recovery->reference.clear();
            return recovery->next();
        }
        throw;
    }
}

CloudFlow::Outcome CloudFlow::begin(const CloudAction &action, const CloudClient &client, const QString &access)
{
    require(isIdle());
    if (const auto *provider = std::get_if<CloudAction::Provider>(&action.what))
        return begin(*provider, client, access);
    if (const auto *recover = std::get_if<CloudAction::Recover>(&action.what))
        return begin(*recover, client, access);
    require(!access.isEmpty());
    if (const auto *address = std::get_if<CloudAction::Address>(&action.what))
        return begin(*address, client, access);
    if (const auto *unlink = std::get_if<CloudAction::Unlink>(&action.what)) {
        static const QRegularExpression form("\\Aidn_[A-Za-z0-9_-]+\\z");
        require(form.match(unlink->identityId).hasMatch());
        return approve({*unlink});
    }
    if (const auto *deletion = std::get_if<CloudAction::Delete>(&action.what))
        return approve({deletion->mode});
    return approve({CloudAction::Issue()});
}

CloudFlow::Outcome CloudFlow::approve(const Change &change)
{
    pending_ = Approval{change};
    return CloudPrompt{CloudPrompt::Kind::Approve};
}

CloudFlow::Outcome CloudFlow::begin(const CloudAction::Provider &chosen, const CloudClient &client, const QString &access)
{
    const QString verifier = CloudClient::text(QUuid::createUuid()) + CloudClient::text(QUuid::createUuid());
    const QByteArray challenge = QCryptographicHash::hash(verifier.toUtf8(), QCryptographicHash::Sha256)
                                     .toBase64(QByteArray::Base64UrlEncoding | QByteArray::OmitTrailingEquals);
    const CloudReply start = client.request("POST", "social/start",
        Json{{"provider", nameOf(chosen.provider)}, {"challenge", QString::fromLatin1(challenge)}}, {.access = access});
    const QString nonce = start.get<QString>("nonce");
    pending_ = Statement{chosen.provider, verifier, start.get<QString>("state")};
    return CloudPrompt{CloudPrompt::Kind::Statement, nonce, chosen.provider};
}

CloudFlow::Outcome CloudFlow::answer(const Statement &statement, const QString &token, const CloudClient &client, const QString &access)
{
    pending_ = Idle(); // it can be used only once, whatever comes of it
    const CloudReply reply = client.request("POST", "social/finish",
        Json{{"provider", nameOf(statement.provider)}, {"state", statement.state}, {"verifier", statement.verifier}, {"id_token", token}},
        {.access = access});
    if (access.isEmpty())
        return Login{reply};
    const QString proof = reply.get<QString>("proof");
    require(proof.startsWith(CloudValues::known().linkProof), CloudFailure::InvalidResponse);
    return approve({Change::Link{statement.provider, proof}});
}

CloudFlow::Outcome CloudFlow::begin(const CloudAction::Recover &recover, const CloudClient &client, const QString &access)
{
    static const QRegularExpression form("\\A[A-Za-z0-9]{24}\\z");
    const bool hosted = client.privateMembership();
    require(access.isEmpty() && (!client.isProduction() || recover.login == recover.contact) && validAddress(recover.login, hosted) &&
            validAddress(recover.contact, hosted) && form.match(recover.code).hasMatch(),
        CloudFailure::InvalidRecovery);
    const QString proof = client.request("POST", "recovery/start", Json{{"recovery_code", recover.code}}).get<QString>("recoveryProof");
    require(proof.startsWith(CloudValues::known().recoveryProof), CloudFailure::InvalidResponse);
    pending_ = Recovery{proof, recover.login, recover.contact};
    return CloudPrompt{CloudPrompt::Kind::SendLogin};
}

CloudPrompt CloudFlow::Recovery::next() const
{
    return {identity.isEmpty() ? CloudPrompt::Kind::SendLogin : CloudPrompt::Kind::SendContact};
}

Json CloudFlow::Recovery::purpose() const
{
    return identity.isEmpty() ? Json{{"purpose", "identity"}, {"email", login}} : Json{{"purpose", "contact"}, {"email", contact}};
}

CloudFlow::Outcome CloudFlow::answer(Recovery recovery, const QString &code, const CloudClient &client)
{
    Json body = recovery.purpose();
    body.update({{"op", "recovery_verify"}, {"reference", recovery.reference}, {"code", code}});
    QString proof;
    try {
        proof = client.request("POST", "auth", body, {.access = recovery.bearer}).get<QString>("proof");
    } catch (const CloudFailure &failure) {
        if (failure.reason != CloudFailure::Conflict || !client.isProduction() || !recovery.identity.isEmpty() || code.toUtf8().size() != 6)
            throw;
        recovery.reference.clear();
        pending_ = recovery;
        return recovery.next();
    }
    if (recovery.identity.isEmpty()) {
        recovery.identity = proof;
        recovery.reference.clear();
        pending_ = recovery;
        return recovery.next();
    }
    pending_ = Idle();
    return changing([&] {
        const Json completion{{"provider", "email"}, {"identity_proof", recovery.identity},
            {"contact", {{"email", recovery.contact}, {"verification_proof", proof}}}};
        return RecoveryCode{
            client.request("POST", "recovery/complete", completion, {.access = recovery.bearer}).get<QString>("recoveryCode")};
    });
}

CloudFlow::Outcome CloudFlow::begin(const CloudAction::Address &chosen, const CloudClient &client, const QString &access)
{
    require(validAddress(chosen.address, client.privateMembership()));
    const QString reference =
        client
            .request("POST", "auth", Json{{"op", "address_challenge"}, {"purpose", nameOf(chosen.kind)}, {"email", chosen.address}},
                {.access = access})
            .get<QString>("reference");
    pending_ = NewAddress{chosen.kind, chosen.address, reference};
    return CloudPrompt{CloudPrompt::Kind::Destination, reference};
}

CloudFlow::Outcome CloudFlow::answer(const NewAddress &pending, const QString &code, const CloudClient &client, const QString &access)
{
    const CloudReply reply = client.request("POST", "auth",
        Json{{"op", "address_verify"}, {"purpose", nameOf(pending.kind)}, {"email", pending.address}, {"reference", pending.reference},
            {"code", code}},
        {.access = access});
    return approve({Change::Address{pending.kind, pending.address, reply.get<QString>("proof")}});
}

CloudFlow::Outcome CloudFlow::send(const CloudClient &client, const QString &access)
{
    if (auto *recovery = std::get_if<Recovery>(&pending_); recovery && recovery->reference.isEmpty()) {
        Json body = recovery->purpose();
        body["op"] = "recovery_challenge";
        recovery->reference = client.request("POST", "auth", body, {.access = recovery->bearer}).get<QString>("reference");
        return CloudPrompt{
            recovery->identity.isEmpty() ? CloudPrompt::Kind::RecoveryLogin : CloudPrompt::Kind::RecoveryContact, recovery->reference};
    }
    auto *approval = std::get_if<Approval>(&pending_);
    require(approval && approval->reference.isEmpty());
    require(!access.isEmpty(), CloudFailure::Expired);
    approval->reference = client.request("POST", "auth", Json{{"op", "step_up"}, {"target", approval->change.target()}}, {.access = access})
                              .get<QString>("reference");
    return CloudPrompt{CloudPrompt::Kind::Verification, approval->reference};
}

CloudFlow::Outcome CloudFlow::answer(const QString &text, const CloudClient &client, const QString &access)
{
    const auto pending = pending_;
    if (const auto *statement = std::get_if<Statement>(&pending))
        return answer(*statement, text, client, access);
    if (const auto *address = std::get_if<NewAddress>(&pending))
        return answer(*address, text, client, access);
    if (const auto *recovery = std::get_if<Recovery>(&pending); recovery && !recovery->reference.isEmpty())
        return answer(*recovery, text, client);
    const auto *approval = std::get_if<Approval>(&pending);
    require(approval && !approval->reference.isEmpty());
    return answer(*approval, text, client, access);
}

CloudFlow::Outcome CloudFlow::answer(const Approval &approval, const QString &code, const CloudClient &client, const QString &access)
{
    require(!access.isEmpty(), CloudFailure::Expired);
    const QString proof =
        client
            .request("POST", "auth",
                Json{{"op", "prove"}, {"target", approval.change.target()}, {"reference", approval.reference}, {"code", code}},
                {.access = access})
            .get<QString>("proof");
    pending_ = Idle();
    return changing([&] { return apply(approval.change, proof, client, access); });
}

QString CloudFlow::Change::target() const
{
    if (const auto *mode = std::get_if<CloudDeletion>(&what))
        return "delete_" + nameOf(*mode);
    if (const auto *link = std::get_if<Link>(&what))
        return link->proof;
    if (const auto *unlink = std::get_if<CloudAction::Unlink>(&what))
        return "unlink_" + unlink->identityId;
    if (const auto *address = std::get_if<Address>(&what))
        return nameOf(address->kind) + '_' + address->proof;
    return "issue_recovery";
}

CloudFlow::Outcome CloudFlow::apply(const Change &change, const QString &proof, const CloudClient &client, const QString &access)
{
    const CloudClient::Proofs proofs{.access = access, .approval = proof};
    if (const auto *mode = std::get_if<CloudDeletion>(&change.what)) {
        const CloudReply receipt = client.request("POST", "me/deletion", Json{{"mode", nameOf(*mode)}},
            {.access = access, .key = CloudClient::text(QUuid::createUuid()), .approval = proof});
        const CloudExit::Deletion deletion{receipt.get<QString>("status"), receipt.find<QString>("restoreBefore")};
        const bool isAsAsked = *mode == CloudDeletion::Scheduled
            ? deletion.status == "PENDING_DELETION" && !deletion.deadline.value_or("").isEmpty()
            : deletion.status == "DELETING" && !deletion.deadline;
        require(isAsAsked || !client.isProduction(), CloudFailure::UncertainChange);
        return CloudExit{deletion};
    }
    if (const auto *link = std::get_if<Change::Link>(&change.what)) {
        client
            .request("POST", "me/identities",
                Json{{"provider", nameOf(link->provider)}, {"identity_proof", link->proof}, {"confirm", true}}, proofs)
            .get<QString>("identityId");
        return Reload();
    }
    if (const auto *unlink = std::get_if<CloudAction::Unlink>(&change.what)) {
        client.request("DELETE", "me/identities/" + unlink->identityId, {}, proofs);
        return Reload();
    }
    if (const auto *address = std::get_if<Change::Address>(&change.what)) {
        const Json body{{"email", address->address}, {"verification_proof", address->proof}};
        const bool isContact = address->kind == CloudAddress::Contact;
        client.request("PUT", isContact ? "me/contact-email" : "me/sign-in-email", body, proofs)
            .get<QString>(isContact ? "accountId" : "identityId");
        return isContact ? Outcome(Reload()) : Outcome(CloudExit{CloudExit::Replaced()});
    }
    return RecoveryCode{client.request("POST", "me/recovery-code", {}, proofs).get<QString>("recoveryCode")};
}
