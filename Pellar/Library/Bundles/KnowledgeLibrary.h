#pragma once

#include "Knowledge/KnowledgeBundle.h"
#include "Library/Bundles/PrivateFiles.h"
#include "Platform/Errands.h"
#include "Platform/Observed.h"
#include "Records/Workspace.h"

#include <QtQml/qqmlregistration.h>

// A knowledge bundle as lists show it.
struct ListedBundle {
    Q_GADGET
    FIELD(KnowledgeBundle, bundle)
    OPTIONAL_FIELD(QString, projectName) // of the project that it belongs to
    FIELD(int, documents)
    FIELD(int, drafts) // how many of them nobody has verified
    Q_PROPERTY(QString counts READ counts)
public:
    QString counts() const; // "5 documents · 2 not yet verified"
    bool operator==(const ListedBundle &) const = default;
};

// The knowledge bundles of one workspace: its own, then those of each project.
class KnowledgeLibrary : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made for a workspace")
    OBSERVED(QList<ListedBundle>, bundles)
    OBSERVED(bool, isRead) // before that nobody knows whether there are any

public:
    explicit KnowledgeLibrary(const Workspace &workspace) : workspace_(workspace), private_(workspace) { }

    Q_INVOKABLE void refresh();

    // What follows reads the disk, and works in the current workspace.
    static QList<ListedBundle> read();
    // One of them, by its key.
    static std::optional<KnowledgeBundle> bundle(const QString &key);
    // The one that a deep-research run fills, as the plan in the run's folder names it.
    static std::optional<ListedBundle> bundleOfDive(const QString &folder);

private:
    const Workspace workspace_;
    const PrivateFiles private_;
    Errand errand_;
};
