#pragma once

#include "Browser/Browser.h"
#include "Shared/Workspaces/WorkspaceWindows.h"

// The browsers, a window for each workspace. A closed window keeps its tabs, in which an agent may still be at work.
class BrowserWindows : public WorkspaceWindows {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    // Those of the program.
    static BrowserWindows &shared();
    static BrowserWindows *create(QQmlEngine *, QJSEngine *);

    // The browser that this chat stands beside, with the chat in sight; false when it stands beside none.
    bool comeForward(const Conversation *chat);

    // Before the program ends at the user's wish: tells the names of pages that hold words which nobody has kept.
    void findWords(const std::function<void(const QStringList &pages)> &then);

private:
    BrowserWindows();

    QString title(const Workspace &workspace) const override { return workspace.name + " - Browser"; }
    View view(const Workspace &workspace) override;
    QString frameName(const QString &workspace) const override { return "PellarBrowserWindow." + workspace; }
    void forget(const QString &workspace) override;
    void end();

    QHash<QString, Browser *> browsers_; // by the workspace's handle
};
