#pragma once

#include "Formats/Checklist.h"
#include "Formats/Git.h"
#include "Records/Blueprint.h"
#include "Records/Project.h"

#include <QDateTime>
#include <functional>

// A thing that is made from a blueprint, stage by stage: one folder with its creation.json and all that the stages leave.
struct Creation {
    Q_GADGET
    FIELD(QString, handle) // the folder's name
    FIELD(QString, title)
    FIELD(QString, blueprint) // its name
    FIELD(QString, folder)
    FIELD(QDateTime, created)
    QMap<QString, QDateTime> finished{}; // when each finished stage was
    QMap<QString, QStringList> opinions{}; // what was said about stages that aren't finished
    FIELD(QStringList, uses) // what it draws on: "knowledge:" with a bundle's handle, or another creation
public:
    // The first stage that isn't finished, by its place in the blueprint.
    std::optional<qsizetype> currentStage(const Blueprint &blueprint) const;
    QString status(const std::optional<Blueprint> &blueprint) const;
    bool operator==(const Creation &) const = default;
};

namespace Creations {

// Where they lie: directly in a project's folder, or in a folder of the current workspace.
QString folder(const std::optional<Project> &project = {});

// The oldest first.
QList<Creation> discover(const QString &folder);
// One creation's folder. Nothing when it isn't one.
std::optional<Creation> read(const QString &folder);
std::optional<Creation> named(const QString &name, const QString &folder);

Creation start(const Blueprint &blueprint, const QString &title, const QString &folder);
void save(const Creation &creation);
// Changes the record as it is now, one change at a time, and gives the result: others may have changed it since it was read.
Creation change(const Creation &creation, const std::function<void(Creation &)> &change);
void remove(const Creation &creation);
// Makes a stage and all later ones unfinished again.
Creation reopen(const QString &stage, const Creation &creation, const Blueprint &blueprint);

// Keeps the creation as it is now. Where that fails the work goes on without.
void savePoint(const QString &message, const Creation &creation, const QString &author);
// The save points, the newest first.
QList<Git::Snapshot> history(const Creation &creation, int limit);
// Undoes what was changed since the last save point, or else that save point. Gives what was undone, for a sentence.
QString undo(const Creation &creation, const QString &author);

// Its list of what is to be done, where its blueprint has it keep one.
std::optional<Checklist> checklist(const Creation &creation);

// What agents may do in the folder's creations without asking.
QStringList allowRules(const QString &folder);

}
