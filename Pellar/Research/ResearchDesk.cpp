#include "Research/ResearchDesk.h"

#include "Chat/NewWork.h"
#include "Chat/OpenChats.h"
#include "Platform/Text.h"

#include <ranges>

ResearchDesk::ResearchDesk(const Workspace &workspace) : workspace_(workspace), wanted_(Researches::form(), "Research", workspace, nullptr)
{
    connect(&OpenChats::shared(), &OpenChats::changed, this, &ResearchDesk::heed);
    settle();
}

void ResearchDesk::toggleProgress()
{
    bool &shows = chosen().isEmpty() ? showsStepsOfForm_ : showsStepsOfRuns_;
    shows = !shows;
    set_isProgressShown(shows);
}

void ResearchDesk::choose(const QString &id)
{
    if (id != chosen())
        set_isChatGone(false);
    set_chosen(id);
    settle();
    findChat();
}

bool ResearchDesk::reveal(const Conversation *chat)
{
    for (const auto &[id, held] : chats_.asKeyValueRange())
        if (held == chat) {
            choose(QString(id));
            break;
        }
    return chat_ == chat;
}

// The first line of what is to be researched.
static QString subjectIn(const QVariantMap &answers)
{
    const QStringList lines = answers[Researches::form().fields.first().name].toString().trimmed().split('\n');
    return Text::shortened(Text::trimmedOfSpaces(lines.first()), 60);
}

void ResearchDesk::begin()
{
    const ChatKind kind = Workspaces::within(workspace_, newWork);
    const QString folder = Workspaces::within(workspace_, [&] { return filesFolder(kind); });
    wanted_.begin(folder, [this, kind, subject = subjectIn(wanted_.answers())](const WorkRequest &work) {
        auto *chat = Workspaces::within(workspace_, [&] { return new Conversation(kind); });
        chat->setParent(this);
        const QString id = QUuid::createUuid().toString();
        begun_.append({id, subject});
        hold(id, chat);
        chat->send(work.words, work.files);
        choose(chosen().isEmpty() ? id : chosen()); // the user may look at another run by now
    });
}

void ResearchDesk::refresh()
{
    if (isReading_)
        return;
    isReading_ = true;
    reading_ = Errand([workspace = workspace_] { return Workspaces::within(workspace, Researches::read); },
        [this](std::future<Researches::Found> found) {
            isReading_ = false;
            take(found.get());
        });
}

void ResearchDesk::take(const Researches::Found &found)
{
    found_ = found;
    QString chosen = this->chosen();
    // What has begun here goes on under its folder, in the same chat.
    begun_.removeIf([&](const Begun &begun) {
        const InboxPlace place = chats_[begun.id]->place();
        const auto run = std::ranges::find_if(found_.researches,
            [&](const ListedResearch &one) { return place.kind == InboxPlace::Kind::Session && one.sessions.contains(place.whose); });
        if (run == found_.researches.end())
            return false;
        chats_[run->id] = chats_.take(begun.id);
        if (chosen == begun.id)
            chosen = run->id;
        return true;
    });
    set_chosen(chosen);
    settle();
    set_isRead(true);
    findChat();
    emit wasRead();
}

// Tells the views what follows from all that is here.
void ResearchDesk::settle()
{
    const auto begun = std::ranges::find(begun_, chosen(), &Begun::id);
    const auto run = std::ranges::find(found_.researches, chosen(), &ListedResearch::id);
    const bool hasBegun = begun != begun_.end(), isListed = run != found_.researches.end();
    if (!hasBegun && !isListed)
        set_chosen({}); // its folder is gone, or its chat ended before it had one
    showItems();
    set_title(isListed ? run->title : hasBegun ? begun->subject : "New Deep Research");
    set_research(isListed ? std::optional(*run) : std::nullopt);
    steps_.show(isListed ? run->steps : Researches::steps(found_.stages, {.hasBegun = hasBegun}));
    set_stepsDone(std::ranges::count(steps_.rows(), true, &ResearchStep::isDone));
    set_isProgressShown(chosen().isEmpty() ? showsStepsOfForm_ : showsStepsOfRuns_);
    setChat(chats_.value(chosen()));
}

void ResearchDesk::showItems()
{
    QList<ResearchItem> items{{.title = "New Research", .detail = "Begin a deep research into a subject"}};
    QString group;
    const auto add = [&](const QString &heading, ResearchItem item) {
        if (std::exchange(group, heading) != heading)
            item.heading = heading;
        items.append(item);
    };
    for (const Begun &begun : begun_)
        add("Under Way", {.id = begun.id, .title = begun.subject, .detail = "Starting…"});
    for (const bool isFinished : {false, true})
        for (const ListedResearch &run : found_.researches)
            if (run.isFinished() == isFinished)
                add(isFinished ? "Finished" : "Under Way",
                    {.id = run.id, .title = run.title, .detail = run.standing(), .note = Text::partsOfTime(run.created, "yMMMd")});
    items_.show(items);
}

// The chat of the chosen run, which may have been done anywhere. While it is neither open nor saved, it is looked for each time.
void ResearchDesk::findChat()
{
    const std::shared_ptr<LiveSession> ending = ending_.lock();
    if (!research() || chats_.contains(chosen()) || sought_ == chosen() || (ending && ending->isRunning()))
        return;
    sought_ = chosen();
    const auto find = [run = *research(), workspace = workspace_] {
        return Workspaces::within(workspace, [&] { return Researches::chats(run); });
    };
    seeking_ = Errand(find, [this, id = chosen()](std::future<QList<ResearchChat>> found) {
        sought_.clear();
        if (id != chosen() || chats_.contains(id) || !research())
            return;
        Conversation *chat = inTurn(*research());
        for (const ResearchChat &one : found.get())
            chat = chat ? chat : open(one);
        if (chat)
            hold(id, chat);
        set_isChatGone(!chats_.contains(id));
        settle();
    });
}

// Main chats and those with teams are recorded when a turn has ended. Until then the chat itself tells what it works on.
Conversation *ResearchDesk::inTurn(const ListedResearch &research) const
{
    for (Conversation *chat : OpenChats::shared().in(workspace_.handle)) {
        if (!chat->isAtWork() || chat->place().kind == InboxPlace::Kind::Session || !chat->description().project.isEmpty())
            continue;
        for (const LiveItem &item : chat->transcript().entries() | std::views::reverse) {
            if (item.kind == LiveItem::Prompt)
                break;
            const ToolStep step{
                .name = item.text, .input = item.input, .summary = item.summary.value_or(""), .at = QDateTime::currentDateTimeUtc()};
            if (item.kind == LiveItem::Tool && Researches::isOf(step, research))
                return chat;
        }
    }
    return nullptr;
}

// One that is open somewhere is the one that may ask something, and it may not be saved yet.
Conversation *ResearchDesk::open(const ResearchChat &found)
{
    for (Conversation *chat : OpenChats::shared().in(workspace_.handle))
        if (chat->place() == found.place && chat->description().project.isEmpty())
            return chat;
    if (!found.saved)
        return nullptr;
    auto *chat = Workspaces::within(workspace_, [&] { return new Conversation(*found.saved); });
    chat->setParent(this);
    return chat;
}

void ResearchDesk::hold(const QString &id, Conversation *chat)
{
    chats_[id] = chat;
    connect(chat, &Conversation::closed, this, [this, chat] {
        ending_ = chat->live();
        letGo(chat);
        if (chat->parent() == this)
            chat->deleteLater();
    });
    connect(chat, &QObject::destroyed, this, [this, chat] { letGo(chat); });
}

void ResearchDesk::letGo(const Conversation *chat)
{
    if (!chats_.values().contains(chat))
        return;
    chats_.removeIf([&](const auto &held) { return held.value() == chat; });
    begun_.removeIf([&](const Begun &begun) { return !chats_.contains(begun.id); });
    settle();
}

void ResearchDesk::setChat(Conversation *chat)
{
    if (std::exchange(chat_, chat) != chat)
        emit chatChanged();
    heed();
}

// The same chat may be open in other windows, too. One that asks there is shown here, so that it can be answered here.
void ResearchDesk::heed()
{
    // One that made room for another may have a turn that is still to come, in which it asks, too.
    for (Conversation *chat : findChildren<Conversation *>(Qt::FindDirectChildrenOnly))
        if (!chats_.values().contains(chat) && !chat->isAtWork())
            chat->deleteLater();
    bool isAtWork = false, isAsking = false;
    Conversation *asksElsewhere = nullptr;
    for (Conversation *chat : OpenChats::shared().in(workspace_.handle)) {
        const bool isSame = chat_ && chat->place() == chat_->place() && chat_->place() != InboxPlace();
        if (chat != chat_ && !isSame)
            continue;
        const bool asks = !chat->approvals()->pending().isEmpty();
        isAtWork |= chat->isAtWork();
        isAsking |= asks;
        if (asks && chat != chat_)
            asksElsewhere = chat;
    }
    set_isAtWork(isAtWork);
    set_isAsking(isAsking);
    if (!asksElsewhere || !research() || !chat_->approvals()->pending().isEmpty())
        return;
    hold(chosen(), asksElsewhere);
    setChat(asksElsewhere);
}
