#pragma once

#include "Chief/Face/FaceWatch.h"
#include "Window/WorkspaceState.h"

// The numbers on the toolbar.
class ToolbarCounts : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(WorkspaceState *window READ window WRITE setWindow REQUIRED)
    OBSERVED(int, activeChats)
    OBSERVED(int, awaiting) // what waits for the user in this workspace
    OBSERVED(bool, hasTakenOver) // the Chief of Staff answers for the user here
    OBSERVED(int, serversRunning) // of all workspaces
    OBSERVED(int, keysInTrouble)
    OBSERVED(QString, keyTrouble) // in words
    OBSERVED(int, working) // chats of all workspaces

public:
    explicit ToolbarCounts(QObject *parent = nullptr);

    WorkspaceState *window() const { return window_; }
    void setWindow(WorkspaceState *window);

private:
    void follow();
    void count();

    QPointer<WorkspaceState> window_;
    std::optional<FaceNews> news_; // that the face of the Chief of Staff knows
    std::unique_ptr<QObject> followed_; // while it lives, the models of the shown workspace are listened to
};
