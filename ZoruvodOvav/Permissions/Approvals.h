#pragma once

#include "Permissions/ApprovalRequest.h"
#include "Permissions/AskingRun.h"
#include "Platform/Observed.h"
#include "Platform/Wait.h"

#include <QDateTime>
#include <QPointer>
#include <QUuid>
#include <functional>
#include <memory>

// A question that still has no answer.
struct PendingApproval {
    Q_GADGET
    FIELD(QUuid, id)
    FIELD(ApprovalRequest, request)
    FIELD(QDateTime, asked)
    OPTIONAL_FIELD(AskingRun, run) // absent: a chat asks
public:
    bool operator==(const PendingApproval &) const = default;
};

// The questions that wait for the user's word, the oldest first: those of one chat, or those of all routines. Whoever asks gets exactly one
// answer: when its work is stopped, or the chat is closed, it is no.
class Approvals : public QObject {
    Q_OBJECT
    OBSERVED(QList<PendingApproval>, pending)

public:
    using QObject::QObject;
    ~Approvals() override { refuseAll(); }

    // What a session asks with, from any thread, for as long as it likes: it blocks until the answer is there.
    std::function<ApprovalAnswer(const ApprovalRequest &)> asker();
    // The same for runs of routines.
    std::function<ApprovalAnswer(const ApprovalRequest &, const AskingRun &)> runAsker();

    // False when the question doesn't wait any more: that changes nothing.
    bool answer(const QUuid &id, const ApprovalAnswer &answer);
    void refuseAll();

private:
    using Answers = std::shared_ptr<Channel<ApprovalAnswer>>;
    static ApprovalAnswer ask(const QPointer<Approvals> &queue, const ApprovalRequest &request, const std::optional<AskingRun> &run);

    QHash<QUuid, Answers> waiting_; // exactly those that are pending
};
