#pragma once

#include "Kit/Window.h"

#include <QMap>

// A family of windows of one kind, one for each workspace. Each family has one object, which lives as long as the program.
class WorkspaceWindows : public QObject {
    Q_OBJECT

public:
    WorkspaceWindows(QSize size, QSize smallest);

    // Shows the window of the workspace on screen. It is made the first time.
    Q_INVOKABLE void show();

    // Renames the windows of workspaces with a new name.
    void follow();

protected:
    virtual QString title(const Workspace &workspace) const = 0;
    virtual View view(const Workspace &workspace) = 0;
    // Under which the window's size and place are kept; no other window may have the same.
    virtual QString frameName(const QString &workspace) const = 0;
    // Drops what the family keeps for a workspace that was deleted, by its handle. Its window is on its way out.
    virtual void forget(const QString &) { }
    // Shows a window that there is, by the workspace's handle.
    void come(const QString &workspace) { windows_.value(workspace)->come(); }

private:
    void close(const QString &workspace);
    Window *make(const Workspace &workspace);

    const QSize size_, smallest_;
    QMap<QString, Window *> windows_; // by the workspace's handle
};
