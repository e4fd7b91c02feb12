#include "Window/Toolbar/ToolbarCounts.h"

#include "AIs/Keys/KeyHealth.h"
#include "Inbox/ChiefDesk.h"

ToolbarCounts::ToolbarCounts(QObject *parent) : QObject(parent)
{
    connect(&Inbox::shared(), &Inbox::changed, this, &ToolbarCounts::count);
    connect(&ChiefDesk::shared(), &ChiefDesk::takenOverChanged, this, &ToolbarCounts::count);
    connect(&KeyHealth::shared(), &KeyHealth::troublesChanged, this, &ToolbarCounts::count);
}

void ToolbarCounts::setWindow(WorkspaceState *window)
{
    window_ = window;
    connect(window, &WorkspaceState::entered, this, &ToolbarCounts::follow);
    follow();
}

void ToolbarCounts::follow()
{
    followed_ = std::make_unique<QObject>();
    const auto *chats = window_->activeChats()->chats();
    for (const auto signal : {&QAbstractItemModel::rowsInserted, &QAbstractItemModel::rowsRemoved})
        connect(chats, signal, followed_.get(), [this] { count(); });
    connect(window_->sites(), &Sites::serversRunningChanged, followed_.get(), [this] { count(); });
    count();
}

void ToolbarCounts::count()
{
    if (!window_)
        return;
    const QString workspace = window_->workspaces()->current().handle;
    set_activeChats(window_->activeChats()->chats()->rowCount());
    set_awaiting(Inbox::shared().count(workspace));
    set_hasTakenOver(ChiefDesk::shared().takenOver().contains(workspace));
    set_serversRunning(window_->sites()->serversRunning());
    set_keysInTrouble(KeyHealth::shared().troubles().size());
    set_keyTrouble(KeyHealth::tally(keysInTrouble()));
    set_working(Inbox::shared().working());
    const FaceNews news{.working = working(), .failed = Inbox::shared().failed(), .awaiting = awaiting(), .keysInTrouble = keysInTrouble()};
    if (news_ && news != *news_)
        FaceWatch::shared().note(news, *news_);
    news_ = news;
}
