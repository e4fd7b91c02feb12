#pragma once

#include "Chat/Panels/MadeInChat.h"
#include "Inbox/InboxWaiting.h"
#include "Library/Toolbox.h"
#include "Made/Artifacts.h"
#include "Made/Sites.h"
#include "Projects/ProjectThreads.h"
#include "Shared/Chats/ActiveChats.h"
#include "Shared/RightSidebarSwitch.h"
#include "Shared/Workspaces/WorkspaceEntrance.h"
#include "Shared/Workspaces/WorkspaceSwitch.h"
#include "Staff/Personnel.h"
#include "Window/Sidebar/RightSidebarShowing.h"
#include "Window/SidebarArea.h"
#include "Window/Toolbar/PanelPages.h"
#include "Window/WindowForms.h"
#include "Window/WorkspacePlaces.h"

// Where the user is in the main window, and the models of the workspace that it shows. When another workspace is entered, these are
// made anew, and the user stays in the same place of it. Chats that work or ask go on in the one that is left, and are there in their
// tabs when the user comes back.
class WorkspaceState : public QObject {
    Q_OBJECT
    QML_ELEMENT

    Q_PROPERTY(WorkspaceSwitch *workspaces READ workspaces CONSTANT)
    Q_PROPERTY(Personnel *personnel READ personnel NOTIFY entered)
    Q_PROPERTY(ProjectThreads *threads READ threads NOTIFY entered)
    Q_PROPERTY(Toolbox *toolbox READ toolbox NOTIFY entered)
    Q_PROPERTY(Artifacts *artifacts READ artifacts NOTIFY entered)
    Q_PROPERTY(Sites *sites READ sites NOTIFY entered)
    Q_PROPERTY(ActiveChats *activeChats READ activeChats NOTIFY entered)
    Q_PROPERTY(InboxWaiting *inbox READ inbox NOTIFY entered)
    SETTABLE(SidebarArea::Value, area)
    SETTABLE(WorkspacePlace::Value, place)
    Q_PROPERTY(bool isHome READ isHome NOTIFY isHomeChanged) // the home page is up
    Q_PROPERTY(bool canGoBack READ canGoBack NOTIFY wayBackChanged) // from home to where the user was
    SETTABLE(ToolbarPanel::Value, panel) // the open one
    Q_PROPERTY(PanelPages *pages READ pages CONSTANT) // of the panels
    Q_PROPERTY(WindowForms *forms READ forms CONSTANT)
    SETTABLE(QString, openingMade) // the ID of a made thing that its page is to open
    SETTABLE(bool, isLeftHidden)
    SETTABLE(bool, isDockHidden)
    Q_PROPERTY(QString filesFolder READ filesFolder NOTIFY filesFolderChanged)
    OBSERVED(WorkspaceEntrance::Stage, entrance)
    Q_PROPERTY(RightSidebarSwitch *sidebar READ sidebar CONSTANT)
    Q_PROPERTY(RightSidebarShowing *right READ right CONSTANT)
    SETTABLE(bool, isReduced) // the user wants few movements
    OBSERVED(RightSidebar, page) // that it shows
    OBSERVED(
        QVariantMap, aside) // the records that its pages are about: "agent", "person", "team", "project". Each is there before its page.
    Q_PROPERTY(MadeInChat *madeInChat READ madeInChat CONSTANT) // in the one in front
    Q_PROPERTY(bool isExpanded READ isExpanded NOTIFY isExpandedChanged) // both sidebars are away

public:
    WorkspaceState();
    ~WorkspaceState() override;

    WorkspaceSwitch *workspaces() { return &workspaces_; }
    Personnel *personnel() const { return personnel_.get(); }
    ProjectThreads *threads() const { return threads_.get(); }
    Toolbox *toolbox() const { return toolbox_.get(); }
    Artifacts *artifacts() const { return artifacts_.get(); }
    Sites *sites() const { return sites_.get(); }
    ActiveChats *activeChats() const { return activeChats_.get(); }
    InboxWaiting *inbox() const { return inbox_.get(); }
    PanelPages *pages() { return &pages_; }
    WindowForms *forms() { return &forms_; }
    RightSidebarSwitch *sidebar() { return &sidebar_; }
    RightSidebarShowing *right() { return &right_; }
    MadeInChat *madeInChat() { return &madeInChat_; }

    bool isHome() const { return area() == SidebarArea::Home && place() == WorkspacePlace::Home; }
    bool canGoBack() const { return isHome() && wayBack_.has_value(); }
    bool isExpanded() const { return isLeftHidden() && sidebar_.isHiddenWithAll(); }

    // The toolbar's home button: there, and back to where the user was.
    Q_INVOKABLE void goHome();
    // Hides both sidebars, or brings both back.
    Q_INVOKABLE void toggleExpanded();
    // Closes the form with which something is added, and the panel: for what another window asks for.
    void makeRoom();
    // Opens a panel on one of its pages; without one, on the page that it was left on.
    void openPanel(ToolbarPanel::Value panel, const QString &page = {});
    // The page of a made thing.
    void openMade(const QString &id);

    // Where files go that are given to new work.
    QString filesFolder() const;
    // Reads the workspace anew. Views call it when their window becomes active.
    Q_INVOKABLE void refresh();
    // Lets the parts of the window come in, one stage after the other, or all at once where the user wants few movements.
    Q_INVOKABLE void enter();

    bool isRead() const; // it is known who and what there is in the workspace
    Q_SIGNAL void wasRead();

    Q_SIGNAL void entered();
    Q_SIGNAL void filesFolderChanged();
    Q_SIGNAL void isHomeChanged();
    Q_SIGNAL void wayBackChanged();
    Q_SIGNAL void isExpandedChanged();

private:
    void makeModels();
    void leave(std::unique_ptr<Personnel> personnel, std::unique_ptr<ProjectThreads> threads);
    QList<Roster *> rosters() const;
    ChatTabs *tabs() const;
    void followTabs();
    void lookAtChat();
    void updateRight();
    RightSidebar wantedRight() const;
    void findAside();

    WorkspaceSwitch workspaces_;
    std::unique_ptr<Personnel> personnel_;
    std::unique_ptr<ProjectThreads> threads_;
    struct Left {
        std::unique_ptr<Personnel> personnel;
        std::unique_ptr<ProjectThreads> threads;
    };
    std::map<QString, Left> left_; // where chats are still open, by the workspace's handle
    std::unique_ptr<Toolbox> toolbox_;
    std::shared_ptr<Artifacts> artifacts_;
    std::shared_ptr<Sites> sites_;
    std::shared_ptr<ActiveChats> activeChats_;
    std::shared_ptr<InboxWaiting> inbox_;
    PanelPages pages_;
    WindowForms forms_;
    RightSidebarSwitch sidebar_;
    RightSidebarShowing right_;
    MadeInChat madeInChat_;
    std::optional<std::pair<SidebarArea::Value, WorkspacePlace::Value>> wayBack_;
    bool wasHome_ = true;
    std::unique_ptr<QObject> followed_; // while it lives, the records of the shown workspace are listened to
    QMetaObject::Connection tabs_; // to the chats in the middle
    const Conversation *shown_ = nullptr; // the one of these that was in front last; it may be gone
    QTimer stages_;
};
