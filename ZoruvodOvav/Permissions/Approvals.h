#pragma once

#include "Permissions/ApprovalRequest.h"
#include "Platform/Observed.h"
#include "Platform/Wait.h"

#include <QDateTime>
#include <QUuid>
#include <functional>
#include <memory>

// A question of one chat that still has no answer.
struct PendingApproval {
    Q_GADGET
    FIELD(QUuid, id)
    FIELD(ApprovalRequest, request)
    FIELD(QDateTime, asked)
public:
    bool operator==(const PendingApproval &) const = default;
};

// The questions of one chat that wait for the user's word, the oldest first. Whoever asks gets exactly one answer: when its work
// is stopped, or the chat is closed, it is no.
class Approvals : public QObject {
    Q_OBJECT
    OBSERVED(QList<PendingApproval>, pending)

public:
    using QObject::QObject;
    ~Approvals() override { refuseAll(); }

    // What a session asks with, from any thread, for as long as it likes: it blocks until the answer is there.
    std::function<ApprovalAnswer(const ApprovalRequest &)> asker();

    // Blocks until somebody sends an answer. `park` is handed the way for it, and `withdraw` is called when the work is stopped first,
    // which counts as no; both on the main thread.
    using Answers = std::shared_ptr<Channel<ApprovalAnswer>>;
    static ApprovalAnswer await(const std::function<void(const Answers &)> &park, const std::function<void()> &withdraw);

    // An id that isn't pending changes nothing.
    void answer(const QUuid &id, const ApprovalAnswer &answer);
    void refuseAll();

private:
    QHash<QUuid, Answers> waiting_; // exactly those that are pending
};
