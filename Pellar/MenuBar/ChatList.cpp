/*
 * Turns the chats of a shared library into rows for a view, filtered by the wanted words and
 * grouped by local day. Signals from the library, the agents and the projects lead to update(),
 * which builds the rows anew, while readAll() asks for further pages as long as a search needs
 * them. Until a state is set, update() does nothing.
 */
#include "MenuBar/ChatList.h"

#include "Chat/ChatWindows.h"

ChatList::ChatList() : library_(ChatWindows::shared().library())
{
    QQmlEngine::setObjectOwnership(&library_, QQmlEngine::CppOwnership);
    connect(&library_, &ChatLibrary::chatsChanged, this, &ChatList::update);
    connect(this, &ChatList::nowChanged, this, [this] {
        if (now().toLocalTime().date() != day_)
            update();
    });
    connect(this, &ChatList::wantedChanged, this, [this] {
        // Once a search has begun, clearing the words doesn't stop the reading: readAll() ends it
        // only when nothing is wanted and no page is left.
        isLooking_ = isLooking_ || !wanted().isEmpty();
        readAll();
        update();
    });
    for (const auto signal : {&ChatLibrary::hasMoreChanged, &ChatLibrary::isReadingMoreChanged})
        connect(&library_, signal, this, &ChatList::readAll);
}

void ChatList::setState(PanelState *state)
{
    state_ = state;
    connect(state, &PanelState::entered, this, &ChatList::follow);
    follow();
}

void ChatList::follow()
{
    // Replacing this object destroys the one before, and with it the connections to the models of
    // the workspace that was left.
    followed_ = std::make_unique<QObject>();
    for (const auto signal : {&AgentRoster::agentsChanged, &AgentRoster::ownedChanged})
        connect(state_->agents(), signal, followed_.get(), [this] { update(); });
    connect(state_->projects(), &ProjectRoster::projectsChanged, followed_.get(), [this] { update(); });
    update();
}

// One page after the other.
void ChatList::readAll()
{
    if (wanted().isEmpty() && !library_.hasMore())
        isLooking_ = false;
    if (isLooking_)
        library_.more();
}

void ChatList::update()
{
    if (!state_)
        return;
    const QList<Agent> agents = state_->agents()->agents() + state_->agents()->owned();
    QList<ListedChat> rows;
    day_ = now().toLocalTime().date();
    // Of each day only its first chat, told by its address, carries the title as a heading.
    for (const ChatLibrary::Day &day : ChatLibrary::byDay(ChatLibrary::found(library_.chats(), wanted()), now()))
        for (const SessionInfo &chat : day.chats)
            rows.append({.id = chat.id,
                .info = chat,
                .day = &chat == &day.chats.first() ? day.title : QString(),
                .with = ChatLibrary::with(chat, agents, state_->projects()->projects())});
    rows_.show(rows);
    set_known(library_.chats().size());
}

void ChatList::refresh()
{
    library_.refresh();
    state_->agents()->refresh();
    state_->projects()->refresh();
}

void ChatList::open(const SessionInfo &chat)
{
    ChatWindows::shared().open(chat);
}

// The answer may come after the list is gone, so it checks a weak pointer first; trouble from an
// earlier change is cleared at once.
ChatLibrary::Done ChatList::told()
{
    set_trouble({});
    return [list = QPointer(this)](const QString &trouble) {
        if (list)
            list->set_trouble(trouble);
    };
}

void ChatList::rename(const SessionInfo &chat, const QString &title)
{
    ChatWindows::shared().rename(chat, title, told());
}

void ChatList::remove(const SessionInfo &chat)
{
    ChatWindows::shared().remove(chat, told());
}
