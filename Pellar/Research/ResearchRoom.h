#pragma once

#include "Library/Toolbox.h"
#include "Research/ResearchDesk.h"
#include "Shared/Chats/ActiveChats.h"

// What one research window shows: the knowledge of its workspace, and the research that makes more of it.
class ResearchRoom : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made for a workspace")

public:
    enum Tab { Knowledge, Research };
    Q_ENUM(Tab)

private:
    SETTABLE(Tab, tab)
    Q_PROPERTY(Toolbox *toolbox READ toolbox CONSTANT)
    Q_PROPERTY(ResearchDesk *desk READ desk CONSTANT)
    Q_PROPERTY(ActiveChats *activeChats READ activeChats CONSTANT)

public:
    explicit ResearchRoom(const Workspace &workspace);

    Toolbox *toolbox() { return &toolbox_; }
    ResearchDesk *desk() const { return desk_.get(); }
    ActiveChats *activeChats() const { return activeChats_.get(); }

    // Turns to a bundle, by its key, as soon as it is found.
    Q_INVOKABLE void open(const QString &bundle);

private:
    void followBundles();

    Toolbox toolbox_;
    const std::shared_ptr<ResearchDesk> desk_;
    const std::shared_ptr<ActiveChats> activeChats_;
    std::optional<qsizetype> bundles_; // how many runs had one when they were read last
};
