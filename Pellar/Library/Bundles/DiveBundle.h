#pragma once

#include "Library/Bundles/KnowledgeLibrary.h"
#include "Platform/Settable.h"

// The knowledge bundle that a deep-research run fills, for the page of the run:    DiveBundle { id: bundle; folder: …; workspace: … }
class DiveBundle : public QObject {
    Q_OBJECT
    QML_ELEMENT
    SETTABLE(QString, folder) // of the run; empty for anything else
    SETTABLE(Workspace, workspace)
    OBSERVED(bool, isThere)

public:
    explicit DiveBundle(QObject *parent = nullptr);

    Q_INVOKABLE void refresh();
    Q_INVOKABLE void open() const; // in its window

private:
    std::optional<ListedBundle> bundle_;
    Errand errand_; // the latest; earlier ones are let go
};
