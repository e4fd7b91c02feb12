#pragma once

#include "Research/ResearchRoom.h"
#include "Shared/Workspaces/WorkspaceWindows.h"

// The windows in which the user reads what is known and has more found out, one for each workspace. Research goes on when they are closed.
class ResearchWindows : public WorkspaceWindows {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    // Those of the program.
    static ResearchWindows &shared();
    static ResearchWindows *create(QQmlEngine *, QJSEngine *);

    // The knowledge bundles of the workspace on screen.
    void showKnowledge();
    // The window in which this chat does research; false when none does.
    bool comeForward(const Conversation *chat);

private:
    ResearchWindows() : WorkspaceWindows({1240, 780}, {940, 560}) { }

    QString title(const Workspace &workspace) const override { return workspace.name + " - Research"; }
    View view(const Workspace &workspace) override;
    QString frameName(const QString &workspace) const override { return "PellarResearchWindow." + workspace; }
    void forget(const QString &workspace) override;

    QHash<QString, ResearchRoom *> rooms_; // by the workspace's handle
};
