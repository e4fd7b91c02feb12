#pragma once

#include "Hub/CommsHub.h"
#include "Shared/Workspaces/WorkspaceWindows.h"

// The windows in which the user talks with one agent after the other, one for each workspace.
class CommsWindows : public WorkspaceWindows {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    // Those of the program.
    static CommsWindows &shared();
    static CommsWindows *create(QQmlEngine *, QJSEngine *);

    // The hub of the workspace on screen, with this chat when it is open there.
    void show(Conversation *chat);
    using WorkspaceWindows::show;

private:
    CommsWindows() : WorkspaceWindows({1100, 700}, {900, 560}) { }

    QString title(const Workspace &workspace) const override { return workspace.name + " - Communications Hub"; }
    View view(const Workspace &workspace) override;
    QString frameName(const QString &workspace) const override;
    void forget(const QString &workspace) override;

    QHash<QString, CommsHub *> hubs_; // by the workspace's handle
};
