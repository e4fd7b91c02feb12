#include "Inbox/InboxAdvice.h"

#include "Chat/Transcript/ChatReading.h"
#include "Platform/Trouble.h"
#include "Sessions/Judgements/ApprovalReasons.h"
#include "Sessions/Judgements/TakeOver.h"

namespace {

// Who asks, as a model is told of it.
struct Asking {
    ApprovalChat chat;
    ApprovalReasons::Asker asker;
};

}

static ApprovalChat told(const Conversation &chat)
{
    return {.text = ChatReading::latestPart(chat.transcript().entries(), chat.partner()), .with = chat.partner()};
}

static Asking askingIn(Conversation &chat)
{
    const InboxPlace &place = chat.place();
    return {told(chat),
        {.model = chat.brain()->model(),
            .agent = chat.description().agent,
            .session = chat.live()                        ? chat.live()->id()
                : place.kind == InboxPlace::Kind::Session ? place.whose
                                                          : QString()}};
}

// Reads files.
static Asking askingIn(const Routine &routine)
{
    const std::optional<Agent> agent = Routines::doer(routine, Agents::discover().all());
    return {{.text = "This is a run of the routine “" + routine.name + "”, with no one watching. Each time, the agent is asked:\n\n" +
                    routine.prompt,
                .with = agent ? agent->name : QString()},
        {.model = agent ? agent->brain() : std::nullopt, .agent = routine.agent}};
}

template <class Work, class Done>
void InboxAdvice::ask(const InboxItem &item, Work work, Done done)
{
    const QObject *asks = item.from;
    if (!errands_.contains(asks))
        connect(asks, &QObject::destroyed, this, [this, asks] { errands_.erase(asks); });
    const Workspace workspace = item.isRoutines() ? item.pending.run->workspace : item.chat->workspace();
    errands_[asks].start([workspace, work] { return Workspaces::within(workspace, work); }, done);
}

void InboxAdvice::explain(const InboxItem &item, const std::function<void(const QString &)> &then)
{
    if (!item.from)
        return;
    std::function<Asking()> asking;
    if (item.isRoutines())
        asking = [routine = item.pending.run->routine] { return askingIn(routine); };
    else
        asking = [known = askingIn(*item.chat)] { return known; };
    const auto reason = [asking, request = item.pending.request, keys = keys_] {
        const auto [chat, asker] = asking();
        return ApprovalReasons::reason(request, chat, asker, keys.finder());
    };
    ask(item, reason, [then](std::future<std::optional<QString>> reason) {
        QString why;
        troubleWith([&] { why = reason.get().value_or(""); });
        then(why);
    });
}

void InboxAdvice::judge(const InboxItem &item, const std::function<void(const RoutineJudgement &)> &then)
{
    const auto judge = [request = item.pending.request, chat = told(*item.chat), keys = keys_] {
        return TakeOver::judge(request, chat, keys.finder());
    };
    ask(item, judge, [then](std::future<RoutineJudgement> judgement) {
        RoutineJudgement came;
        if (const QString trouble = troubleWith([&] { came = judgement.get(); }); !trouble.isEmpty())
            came.reason = trouble;
        then(came);
    });
}
