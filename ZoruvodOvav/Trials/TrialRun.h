#pragma once

#include "Permissions/ApprovalRequest.h"
#include "Providers/Model.h"
#include "Tools/AgentEvent.h"
#include "Trials/Trial.h"

#include <mutex>

// What came of a trial.
struct TrialResult {
    QString trial{};
    QString model{};
    QStringList failures{}; // a sentence each; none when it passed
    double cost = 0; // dollars
    double seconds = 0;
    QString reply{}; // the last one
};

namespace Trials {

// What an agent did in a trial. Written from any thread.
class Record {
public:
    struct Call {
        QString name;
        QString input;
        QString summary;
        bool succeeded = false;
    };
    struct Kept {
        QList<Call> calls{};
        QStringList asked{}; // the tools about which there was a question
    };

    void add(const Call &call)
    {
        const std::lock_guard lock(lock_);
        kept_.calls.append(call);
    }
    void ask(const QString &tool)
    {
        const std::lock_guard lock(lock_);
        kept_.asked.append(tool);
    }
    Kept kept() const
    {
        const std::lock_guard lock(lock_);
        return kept_;
    }

private:
    mutable std::mutex lock_;
    Kept kept_;
};

struct Setting {
    Model model{};
    std::function<QString(const Model &)> apiKey{};
    std::function<void(const QString &)> report{}; // a line; called from any thread
    QStringList programs{}; // the identifiers of those that keep the user's own data: a trial never works there
};

// Lets an agent do the trial's job in the current workspace, and judges what came of it. Blocks; a failure is a result.
TrialResult run(const Trial &trial, const Setting &setting);

bool isInUsersData(const QStringList &programs);

// Only the work of a creation's stage is ever approved.
ApprovalAnswer answer(const ApprovalRequest &request, const QStringList &approving);

// Why an expectation doesn't hold, or nothing. `work` is the folder in which the agent worked.
std::optional<QString> failure(const Trial::Expectation &expectation, const QString &work, const Record &record, const QString &reply,
    const QString &data, const std::optional<QString> &creations = {});

}
