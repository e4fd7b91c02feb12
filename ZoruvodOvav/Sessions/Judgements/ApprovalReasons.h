#pragma once

#include "Permissions/ApprovalRequest.h"
#include "Providers/AddedModels.h"
#include "Sessions/Judgements/ApprovalChat.h"

// Short notes on why an agent asks for an approval, for a user who hasn't followed its chat. A model writes them.
namespace ApprovalReasons {

// Gives a model's key. Fails when there is none.
using KeyFor = std::function<QString(const Model &)>;

// Who asks.
struct Asker {
    std::optional<Model> model{}; // of the chat
    QString agent{}; // its handle; may be empty
    QString session{}; // may be empty
};

// Nothing when no model can write it. Blocks, and ends with `Cancelled` when the work is stopped. What it costs is noted in the current
// workspace's usage log.
std::optional<QString> reason(const ApprovalRequest &request, const ApprovalChat &chat, const Asker &asker, const KeyFor &apiKey);

// An economic model of the user's, or else the chat's own.
std::optional<Model> writer(const std::optional<Model> &own, const KeyFor &apiKey, const QString &models = AddedModels::file());
QString prompt(const ApprovalRequest &request, const ApprovalChat &chat);
QString tidy(const QString &answer);

}
