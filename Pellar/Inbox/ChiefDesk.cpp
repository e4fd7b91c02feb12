#include "Inbox/ChiefDesk.h"

#include "Inbox/InboxArchive.h"
#include "Platform/Preferences.h"
#include "Sessions/Judgements/TakeOver.h"
#include "Shared/Workspaces/OfWorkspace.h"
#include "Shared/Workspaces/WorkspaceChanges.h"

static constexpr auto preference = "takenOver";

ChiefDesk &ChiefDesk::shared()
{
    static ChiefDesk desk(Inbox::shared());
    return desk;
}

ChiefDesk::ChiefDesk(Inbox &inbox) :
    ChiefDesk(inbox, [&advice = inbox.advice()](const InboxItem &item, const auto &then) { advice.judge(item, then); })
{
}

ChiefDesk::ChiefDesk(Inbox &inbox, const Judge &judge) :
    takenOver_(Preferences::shared().value(preference).toStringList()), inbox_(inbox), judge_(judge)
{
    connect(&WorkspaceChanges::shared(), &WorkspaceChanges::removed, this,
        [this](const QString &workspace) { setTakenOver(false, workspace); }); // a new one of the same name is another
}

void ChiefDesk::start()
{
    connect(&inbox_, &Inbox::changed, this, &ChiefDesk::sweep);
    connect(this, &ChiefDesk::takenOverChanged, this, &ChiefDesk::sweep);
    sweep();
}

void ChiefDesk::setTakenOver(bool isTakenOver, const QString &workspace)
{
    QStringList all = takenOver();
    all.removeAll(workspace);
    if (isTakenOver)
        all.append(workspace);
    all.sort();
    set_takenOver(all);
    Preferences::shared().set(preference, all);
}

void ChiefDesk::sweep()
{
    inbox_.letAllAsk(takenOver());
    for (const QString &workspace : QStringList(takenOver()))
        for (const InboxItem &item : inbox_.asked(workspace)) { // a routine's run has asked the Chief of Staff itself
            if (judged_.contains(item.id))
                continue;
            judged_.insert(item.id);
            if (TakeOver::mayJudge(item.pending.request))
                decide(item);
            else
                leave(item.id, "It's yours alone to allow.");
        }
}

void ChiefDesk::leave(const QUuid &question, const QString &why)
{
    Notes notes = left();
    notes[question] = why;
    set_left(notes);
}

void ChiefDesk::decide(const InboxItem &item)
{
    set_deciding(deciding() + QList{item.id});
    judge_(item, [this, item](const RoutineJudgement &judgement) {
        QList<QUuid> others = deciding();
        others.removeAll(item.id);
        set_deciding(others);
        apply(item, judgement);
    });
}

void ChiefDesk::apply(const InboxItem &item, const RoutineJudgement &judgement)
{
    using Verdict = RoutineJudgement::Verdict;
    if (!item.chat || !item.waits())
        return; // the user was faster
    const Workspace workspace = item.chat->workspace(); // the answer may end the chat
    if (!takenOver().contains(workspace.handle)) {
        judged_.remove(item.id);
        return;
    }
    if (judgement.verdict == Verdict::AskUser) {
        leave(item.id, judgement.reason.isEmpty() ? "Pellar left it to you." : judgement.reason);
        return;
    }
    const bool isAllowed = judgement.verdict == Verdict::Approve;
    if (inbox_.answer(
            item, isAllowed ? ApprovalAnswer{ApprovalAnswer::Yes()} : ApprovalAnswer{ApprovalAnswer::No{.chiefs = judgement.reason}}))
        ofWorkspace<InboxArchive>(workspace)->keep(
            item.card, isAllowed ? "Yes" : "No", InboxArchive::chief, isAllowed ? QString() : judgement.reason);
}
