#include "Staff/ChatTabs.h"

#include <QQmlEngine>

ChatTabs::ChatTabs(const Workspace &workspace) : workspace_(workspace)
{
    set_front(mainID());
    connect(this, &ChatTabs::frontChanged, this, &ChatTabs::shownChanged);
}

ChatTabs::~ChatTabs()
{
    for (Conversation *chat : std::exchange(chats_, {})) {
        chat->disconnect(this);
        chat->close();
        delete chat;
    }
}

QString ChatTabs::idOf(const QString &saved) const
{
    if (chats_.contains(saved))
        return saved;
    // A thread that was begun here keeps its tab's ID when it is saved under its own.
    for (const auto &[id, chat] : chats_.asKeyValueRange())
        if (id != mainID() && !saved.isEmpty() && saved == (chat->place().chat.isEmpty() ? chat->place().whose : chat->place().chat))
            return id;
    return {};
}

Conversation *ChatTabs::make(const ChatKind &kind) const
{
    return Workspaces::within(workspace_, [&] { return new Conversation(kind); });
}

void ChatTabs::hold(const QString &id, Conversation *chat)
{
    QQmlEngine::setObjectOwnership(chat, QQmlEngine::CppOwnership);
    chats_[id] = chat;
    connect(chat, &Conversation::lastSentChanged, this, [this, chat] { emit used(chat->lastSent()); });
    // Its agent, team or project is being removed. Whoever closes the chat still holds it.
    connect(
        chat, &Conversation::closed, this, [this, id] { close(id); }, Qt::QueuedConnection);
}

void ChatTabs::openMain(const ChatKind &kind)
{
    if (mainChat())
        return;
    Conversation *chat = make(kind);
    hold(mainID(), chat);
    connect(chat, &Conversation::brokenOutChanged, this, [this, chat] {
        if (chat->brokenOut())
            emit brokenOut(*chat->brokenOut());
    });
    emit mainChatChanged();
    if (front() == mainID())
        emit shownChanged();
}

void ChatTabs::add(const AgentChat &tab, Conversation *chat)
{
    hold(tab.id, chat);
    connect(chat, &Conversation::nameChanged, this, [this, id = tab.id] { retitle(id); });
    tabs_.insert(tabs_.rowCount(), {tab});
    retitle(tab.id);
    show(tab.id);
}

// A tab is named like its chat, as soon as that has a name.
void ChatTabs::retitle(const QString &id)
{
    const auto row = std::ranges::find(tabs_.rows(), id, &AgentChat::id);
    const Conversation *chat = chats_.value(id);
    if (row == tabs_.rows().end() || !chat || chat->description().title.isEmpty())
        return;
    AgentChat tab = *row;
    tab.title = chat->name();
    tabs_.change(row - tabs_.rows().begin(), tab);
}

void ChatTabs::open(const AgentChat &chat, const ChatKind &kind)
{
    const QString id = idOf(chat.id);
    id.isEmpty() ? add(chat, make(kind)) : show(id);
}

void ChatTabs::begin(const ChatKind &kind)
{
    add({.id = "new-" + QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper(),
            .title = "New Thread",
            .updated = QDateTime::currentDateTimeUtc()},
        make(kind));
}

void ChatTabs::adopt(std::unique_ptr<Conversation> chat)
{
    const QString session = chat->place().kind == InboxPlace::Kind::Session ? chat->place().whose : QString();
    if (const QString same = idOf(session); !same.isEmpty())
        close(same);
    const AgentChat tab{.id = session.isEmpty() ? "moved-" + QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper() : session,
        .title = chat->name(),
        .updated = QDateTime::currentDateTimeUtc()};
    add(tab, chat.release());
}

void ChatTabs::show(const QString &id)
{
    set_front(id);
}

void ChatTabs::close(const QString &id)
{
    Conversation *chat = chats_.take(id);
    if (!chat)
        return;
    chat->disconnect(this);
    chat->close();
    const auto row = std::ranges::find(tabs_.rows(), id, &AgentChat::id);
    if (row == tabs_.rows().end()) {
        emit mainChatChanged();
        if (front() == id)
            emit shownChanged();
    } else {
        const qsizetype at = row - tabs_.rows().begin();
        if (front() == id)
            set_front(at == 0 ? mainID() : tabs_.rows().at(at - 1).id);
        tabs_.remove(at);
        emit closed();
    }
    chat->deleteLater(); // views have let go of it by then
}

void ChatTabs::closeIdle()
{
    for (const QString &id : chats_.keys())
        if (const Conversation *chat = chats_.value(id); chat && !chat->isAtWork())
            close(id);
}
