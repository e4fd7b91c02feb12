#include "Permissions/Approvals.h"

#include "Platform/MainThread.h"

#include <QPointer>

std::function<ApprovalAnswer(const ApprovalRequest &)> Approvals::asker()
{
    return [queue = QPointer(this)](const ApprovalRequest &request) -> ApprovalAnswer {
        const QUuid id = QUuid::createUuid();
        const auto answers = std::make_shared<Channel<ApprovalAnswer>>();
        const std::stop_token stop = WorkContext::current().stop;
        MainThread::later([=] {
            if (!queue || stop.stop_requested())
                return answers->send({});
            queue->waiting_[id] = answers;
            queue->set_pending(queue->pending_ + QList{PendingApproval{id, request, QDateTime::currentDateTimeUtc()}});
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
