#pragma once

#include "Platform/Names.h"
#include "Platform/Record.h"
#include "Records/StageCheck.h"

// One step on the way to a finished creation: one file of its blueprint's folder "stages".
struct BlueprintStage {
    Q_GADGET
    FIELD(QString, name)
    FIELD(QString, description)
    FIELD(QStringList, produces) // the files and folders that it leaves, inside the creation's folder
    QStringList build{}; // steps that put these together, before the checks
    QList<StageCheck> checks{};
    QStringList then{}; // steps once it is checked and approved
    FIELD(bool, needsApproval)
    QString instructions{};

public:
    bool operator==(const BlueprintStage &) const = default;
};

// How one kind of thing is made: one folder with its BLUEPRINT.md.
struct Blueprint {
    Q_GADGET
public:
    enum class Source { User, Builtin };
    using Stage = BlueprintStage;

    FIELD(QString, name) // the folder's
    FIELD(QString, description) // when to use it
    Source source = Source::User;
    FIELD(QString, folder)
    QString guidance{};
    FIELD(QList<BlueprintStage>, stages) // at least one, each name once
    FIELD(QString, open) // the command that opens what was made, or empty
    FIELD(QString, serve) // the folder of what was made that a browser shows, or empty
    FIELD(QString, run) // the command that starts what was made, or empty
    FIELD(QString, offers) // what it gives to a creation that draws on it
public:
    QString starter() const { return folder + "/starter"; } // what a new creation begins with, if there is such a folder
    bool makesApps() const;
    bool makesPrograms() const;
    bool operator==(const Blueprint &) const = default;
};
template <>
inline constexpr auto namesOf<Blueprint::Source> = std::array{"user", "builtin"};

struct BlueprintCatalog {
    QList<Blueprint> blueprints;
    QStringList problems; // one sentence for each folder that can't be used, or is hidden by another
};

namespace Blueprints {

using Folders = QList<std::pair<Blueprint::Source, QString>>;
Folders folders(); // the user's own, then those that come with the program
BlueprintCatalog discover(const Folders &folders = Blueprints::folders());

// One blueprint's folder. Fails with the sentence that `problems` would have.
Blueprint read(const QString &folder, Blueprint::Source source);
std::optional<Blueprint> named(const QString &name);

}
