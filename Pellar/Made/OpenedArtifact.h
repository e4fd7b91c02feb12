#pragma once

#include "Made/Artifacts.h"
#include "Platform/Settable.h"

// The made thing whose page is open over its shelf. What is gone stays on its page, as it was known last.
//   OpenedArtifact { id: opened; artifacts: view.artifacts }    opened.open(tile.id)
class OpenedArtifact : public ArtifactsFollower {
    Q_OBJECT
    QML_ELEMENT
    SETTABLE(QString, wanted) // the ID of one that is to be opened, as soon as it is known
    OBSERVED(bool, isOpen)
    OBSERVED(QString, id) // of the one whose page there is, be it closed
    OPTIONAL_OBSERVED(Artifact, thing)

public:
    explicit OpenedArtifact(QObject *parent = nullptr);

    Q_INVOKABLE void open(const QString &id);
    Q_INVOKABLE void close() { set_isOpen(false); }
    Q_INVOKABLE void leave(); // the page, too, unless another one is wanted

    // The wanted one was opened, or doesn't exist.
    Q_SIGNAL void taken();

protected:
    void update(const QList<Artifact> &known) override;

private:
    void take();
};
