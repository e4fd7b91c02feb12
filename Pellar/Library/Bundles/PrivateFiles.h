#pragma once

#include "Platform/Task.h"
#include "Records/Workspace.h"

#include <QFileSystemWatcher>
#include <QSet>
#include <QTimer>

// What git ignores in a workspace's bundles is kept as soon as somebody has saved it, and put back as soon as git has taken it away.
class PrivateFiles : public QObject {
    Q_OBJECT

public:
    explicit PrivateFiles(const Workspace &workspace);

private:
    void look();

    const Workspace workspace_;
    QFileSystemWatcher folders_;
    QSet<QString> changed_; // of these; at first all are looked at
    QTimer changing_; // runs out when they have stayed the same for a moment
    Errand look_;
    bool isLooking_ = false;
};
