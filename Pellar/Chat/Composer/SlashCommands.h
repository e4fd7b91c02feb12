#pragma once

#include "Chat/Composer/SlashMenu.h"
#include "Platform/Observed.h"
#include "Platform/Task.h"
#include "Records/Workspace.h"

#include <QtQml/qqmlregistration.h>

// What a chat, or a page that begins one, offers after a "/". It stands on the disk, so it comes a moment after it was asked for.
class SlashCommands : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("belongs to a chat")
    OBSERVED(QList<SlashItem>, items)

public:
    using Read = std::function<QList<SlashItem>()>;
    explicit SlashCommands(const Read &read) : read_(read) { }
    // The skills of the workspace, and for a chat that threads are broken out of, that command.
    SlashCommands(const Workspace &workspace, bool canBreakOut);

    void refresh();

private:
    const Read read_;
    Errand errand_;
};
