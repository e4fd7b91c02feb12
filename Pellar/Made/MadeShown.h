#pragma once

#include "Made/Artifacts.h"
#include "Made/Sites.h"

// The made thing whose page a chat shows in its place. Each chat has one.
class MadeShown : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made for a chat")
    Q_PROPERTY(Artifacts *artifacts READ artifacts CONSTANT) // of the chat's workspace
    Q_PROPERTY(Sites *sites READ sites CONSTANT) // of the chat's workspace, too
    OPTIONAL_OBSERVED(Artifact, artifact) // undefined while the chat itself is shown
    OPTIONAL_OBSERVED(Artifact, last) // stays when the page is closed

public:
    explicit MadeShown(const Workspace &workspace, QObject *parent = nullptr) : QObject(parent), workspace_(workspace) { }

    Artifacts *artifacts();
    Sites *sites();
    // The chat went on with something that is made. Nothing is read before somebody wants to see it.
    void refresh();

    Q_INVOKABLE void open(const Artifact &artifact);
    Q_INVOKABLE void show(const MadeFile &file, const QString &tool);
    Q_INVOKABLE void close() { set_artifact({}); }

private:
    const Workspace workspace_;
    std::shared_ptr<Artifacts> artifacts_; // looked for when they are first needed, like the sites
    std::shared_ptr<Sites> sites_;
};
