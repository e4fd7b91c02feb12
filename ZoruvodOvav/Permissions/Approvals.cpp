#include "Permissions/Approvals.h"

#include "Platform/MainThread.h"

ApprovalAnswer Approvals::ask(const QPointer<Approvals> &queue, const ApprovalRequest &request, const std::optional<AskingRun> &run)
{
    const Answers answers = std::make_shared<Answers::element_type>();
    const std::stop_token stop = WorkContext::current().stop;
    const QUuid id = QUuid::createUuid();
    MainThread::later([=] {
        if (stop.stop_requested() || !queue)
            return answers->send({});
        queue->waiting_[id] = answers;
        queue->set_pending(queue->pending_ + QList{PendingApproval{id, request, QDateTime::currentDateTimeUtc(), run}});
    });
    try {
        return *answers->receive();
    } catch (const Cancelled &) {
        MainThread::later([=] {
            if (queue)
                queue->answer(id, {});
        });
        return {};
    }
}

std::function<ApprovalAnswer(const ApprovalRequest &)> Approvals::asker()
{
    return [queue = QPointer(this)](const ApprovalRequest &request) { return ask(queue, request, {}); };
}

std::function<ApprovalAnswer(const ApprovalRequest &, const AskingRun &)> Approvals::runAsker()
{
    return [queue = QPointer(this)](const ApprovalRequest &request, const AskingRun &run) { return ask(queue, request, run); };
}

bool Approvals::answer(const QUuid &id, const ApprovalAnswer &answer)
{
    const auto asker = waiting_.take(id);
    if (!asker)
        return false;
    QList<PendingApproval> left = pending_;
    left.removeIf([&](const PendingApproval &pending) { return pending.id == id; });
    set_pending(left);
    asker->send(answer);
    return true;
}

void Approvals::refuseAll()
{
    for (const PendingApproval &pending : QList(pending_))
        answer(pending.id, {});
}
