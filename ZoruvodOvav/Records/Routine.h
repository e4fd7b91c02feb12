#pragma once

#include "Records/Agent.h"
#include "Records/Schedule.h"

// Work that an agent does alone at set times: one folder with its ROUTINE.md, which holds its history too.
struct Routine {
    Q_GADGET
public:
    enum class Missed { Run, Skip }; // what becomes of a run whose time went by

    FIELD(QString, handle)
    FIELD(QString, name)
    FIELD(QString, agent) // its handle; empty for the Chief of Staff
    FIELD(QString, prompt)
    Schedule schedule{};
    Missed missed = Missed::Run;
    FIELD(int, limit) // minutes that a run may take
    FIELD(bool, isPaused)
    FIELD(QString, pausedBecause)
    FIELD(QString, project) // its handle, or empty
    FIELD(QString, madeBy) // "you", or "@" and an agent's handle
    FIELD(QDateTime, created)
    FIELD(QString, folder)
public:
    QString file() const { return folder + "/ROUTINE.md"; }
    bool isAgentMade() const { return madeBy.startsWith('@'); }
    bool operator==(const Routine &) const = default;
};
template <>
inline constexpr auto namesOf<Routine::Missed> = std::array{"run", "skip"};

struct RoutineCatalog {
    QList<Routine> routines;
    QStringList problems; // one sentence for each record that can't be read
};

namespace Routines {

inline constexpr int usualLimit = 30;
inline constexpr int mostAgentMade = 10; // by agents on their own, in one workspace

// Where the current workspace keeps them.
QString folder();

RoutineCatalog discover(const QString &folder = Routines::folder());
// One routine's folder. Fails with the sentence that `problems` would have.
Routine read(const QString &folder);
std::optional<Routine> named(const QString &handle, const QString &folder);
// Those that the agent does.
QList<Routine> done(const Agent &agent, const QString &folder);
std::optional<QDateTime> next(const Routine &routine, const QDateTime &after);

struct New {
    QString name{};
    std::optional<QString> handle{}; // else made from the name
    QString agent{};
    QString prompt{};
    Schedule schedule{};
    Routine::Missed missed = Routine::Missed::Run;
    int limit = usualLimit;
    QString project{};
    QString madeBy = "you";
};
Routine create(const New &wanted, const QDateTime &now, const QString &folder);

// What `create` and `save` ask of a routine. Fails with what is wrong.
void check(const Routine &routine, const QDateTime &now);
void save(const Routine &routine, const QDateTime &now);
Routine setPaused(bool isPaused, const Routine &routine, const QString &because, const QDateTime &now);
void remove(const Routine &routine); // with its history

// The routine as its file has it.
QString text(const Routine &routine);

// How far its schedule has been dealt with.
struct State {
    std::optional<QDateTime> handled{}; // the latest run that was
    int failures = 0; // in a row
    bool operator==(const State &) const = default;
};
State state(const Routine &routine);
void write(const State &state, const Routine &routine);

}
