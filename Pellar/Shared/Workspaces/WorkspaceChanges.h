#pragma once

#include <QObject>

// What has happened to workspaces, for everybody who shows or keeps something of them.
class WorkspaceChanges : public QObject {
    Q_OBJECT

public:
    static WorkspaceChanges &shared()
    {
        static WorkspaceChanges changes;
        return changes;
    }

    // An agent has arranged the workspace on screen: its staff and projects are to be read again.
    Q_SIGNAL void arranged();
    // Another workspace is on screen.
    Q_SIGNAL void entered();
    // The workspace with this handle has another name or symbol.
    Q_SIGNAL void renamed(const QString &workspace);
    // What is kept by the workspace's handle is to be dropped.
    Q_SIGNAL void removed(const QString &workspace);
};
