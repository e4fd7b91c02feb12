#pragma once

#include "Manager/ManagerPlace.h"
#include "Shared/Workspaces/WorkspaceWindows.h"

// The windows in which the user surveys a workspace's staff and work, one for each workspace.
class ManagerWindows : public WorkspaceWindows {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    // Those of the program.
    static ManagerWindows &shared();
    static ManagerWindows *create(QQmlEngine *, QJSEngine *);

private:
    ManagerWindows() : WorkspaceWindows({1240, 780}, {940, 560}) { }

    QString title(const Workspace &workspace) const override { return workspace.name + " - Manager"; }
    View view(const Workspace &workspace) override;
    QString frameName(const QString &workspace) const override { return "PellarManagerWindow." + workspace; }
    void forget(const QString &workspace) override;

    QHash<QString, ManagerPlace *> places_; // by the workspace's handle
};
