#pragma once

#include "AIs/Keys/AppKeys.h"
#include "Inbox/InboxItem.h"
#include "Platform/Errands.h"
#include "Sessions/Judgements/RoutineJudgement.h"

// What models say to the questions that wait for the user. It comes later, and not at all when the chat that asks has gone by then.
class InboxAdvice : public QObject {
    Q_OBJECT

public:
    explicit InboxAdvice(const Keys &keys = {{AppKeys::store()}}) : keys_(keys) { }

    // Why it is asked; an empty text when no model can say it.
    void explain(const InboxItem &item, const std::function<void(const QString &why)> &then);
    // How the Chief of Staff would decide it for the user. For the questions of chats.
    void judge(const InboxItem &item, const std::function<void(const RoutineJudgement &)> &then);

private:
    template <class Work, class Done>
    void ask(const InboxItem &item, Work work, Done done);

    const Keys keys_;
    std::map<const QObject *, Errands> errands_; // by who asks
};
