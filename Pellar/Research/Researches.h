#pragma once

#include "Chat/ChatKind.h"
#include "Home/Capability.h"

// A document that research has planned.
struct ResearchPart {
    Q_GADGET
    FIELD(QString, title)
    FIELD(bool, isDone) // it is in the bundle
public:
    bool operator==(const ResearchPart &) const = default;
};

// One step of a research run, as its checklist shows it.
struct ResearchStep {
    Q_GADGET
public:
    enum class Standing { Done, Current, Waiting };

    FIELD(QString, id) // the stage's name, or "library" for the last step
    FIELD(QString, title)
    FIELD(QString, detail) // may be empty
    FIELD(QList<ResearchPart>, parts)
    Standing standing = Standing::Waiting;
    Q_PROPERTY(bool isDone READ isDone)
    Q_PROPERTY(bool isCurrent READ isCurrent)
public:
    bool isDone() const { return standing == Standing::Done; }
    bool isCurrent() const { return standing == Standing::Current; }
    bool operator==(const ResearchStep &) const = default;
};

// One run of deep research, as lists show it: a creation whose findings become a knowledge bundle.
struct ListedResearch {
    Q_GADGET
    FIELD(QString, id) // its folder
    FIELD(QString, title)
    FIELD(QDateTime, created)
    QList<ResearchStep> steps{};
    QStringList sessions{}; // in which it was worked on, the latest first: their IDs, or "main" for any main chat
    FIELD(QString, bundle) // the key of the one that it fills, or empty while there is none
    Q_PROPERTY(QString standing READ standing)
    Q_PROPERTY(bool isFinished READ isFinished)
public:
    bool isFinished() const { return std::ranges::all_of(steps, &ResearchStep::isDone); }
    QString standing() const; // "Step 2 of 5: agreeing the plan"
    bool operator==(const ListedResearch &) const = default;
};

// A chat in which research was done. One that isn't saved yet may still be open.
struct ResearchChat {
    InboxPlace place;
    std::optional<ChatKind> saved;
};

// The research of a workspace. What reads files does so in the current one, and never on the main thread.
namespace Researches {

// With which new research begins.
const Capability &form();

struct Found {
    QList<ListedResearch> researches{}; // the newest first
    QStringList stages{"direction", "plan", "investigation", "review"}; // of the blueprint
};
Found read();
// Where a run was worked on, the latest first.
QList<ResearchChat> chats(const ListedResearch &research);
// Whether the step began the run, or went on with it.
bool isOf(const ToolStep &step, const ListedResearch &research);

struct Progress {
    QStringList finished{}; // stages
    QList<ResearchPart> planned{};
    bool isInLibrary = false;
    bool hasBegun = false;
};
QList<ResearchStep> steps(const QStringList &stages, const Progress &progress);

}
