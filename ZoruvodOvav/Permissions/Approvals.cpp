#include "Permissions/Approvals.h"

#include "Platform/MainThread.h"

#include <QPointer>

ApprovalAnswer Approvals::await(const std::function<void(const Answers &)> &park, const std::function<void()> &withdraw)
{
    const auto answers = std::make_shared<Channel<ApprovalAnswer>>();
    const std::stop_token stop = WorkContext::current().stop;
    MainThread::later([=] {
        if (stop.stop_requested())
            answers->send({});
        else
            park(answers);
    });
    try {
        return *answers->receive();
    } catch (const Cancelled &) {
        MainThread::later(withdraw);
        return {};
    }
}

std::function<ApprovalAnswer(const ApprovalRequest &)> Approvals::asker()
{
    return [queue = QPointer(this)](const ApprovalRequest &request) {
        const QUuid id = QUuid::createUuid();
        const auto park = [=](const Answers &answers) {
            if (!queue)
                return answers->send({});
            queue->waiting_[id] = answers;
            queue->set_pending(queue->pending_ + QList{PendingApproval{id, request, QDateTime::currentDateTimeUtc()}});
        };
        const auto withdraw = [=] {
            if (queue)
                queue->answer(id, {});
        };
        return await(park, withdraw);
    };
}

void Approvals::answer(const QUuid &id, const ApprovalAnswer &answer)
{
    const auto asker = waiting_.take(id);
    if (!asker)
        return;
    QList<PendingApproval> left = pending_;
    left.removeIf([&](const PendingApproval &pending) { return pending.id == id; });
    set_pending(left);
    asker->send(answer);
}

void Approvals::refuseAll()
{
    for (const PendingApproval &pending : QList(pending_))
        answer(pending.id, {});
}
