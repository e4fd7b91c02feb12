#pragma once

#include "AIs/Keys/AppKeys.h"
#include "AIs/Keys/KeyBlock.h"
#include "Activity/RoutineDraft.h"
#include "Activity/RoutineListings.h"
#include "Platform/Errands.h"
#include "Routines/RoutineQuestion.h"

#include <QPointer>
#include <QTimer>
#include <QUuid>

class RoutineScheduler;

// A question of a routine's run, which goes on when it is answered.
struct ParkedQuestion {
    Q_GADGET
    FIELD(QUuid, id)
    FIELD(RoutineQuestion, asked)
    FIELD(QDateTime, at)
public:
    bool operator==(const ParkedQuestion &) const = default;
};

// A routine that can't run until the user has done something about a provider's key.
struct RoutineKeyWait {
    Q_GADGET
    FIELD(QUuid, id)
    FIELD(Routine, routine)
    FIELD(Workspace, workspace)
    FIELD(KeyBlock, block) // one row
public:
    bool operator==(const RoutineKeyWait &) const = default;
};

// Runs the routines of all workspaces at their times, asks the user what their runs have to ask, and tells how they went.
class RoutineHost : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("the program has one")
    using Runs = QMap<QString, RoutineRun>;
    using Notes = QMap<QString, QString>;
    using Times = QMap<QString, QDateTime>;

    // Of the workspace on screen, as they were last read; by the routines' handles.
    OBSERVED(QList<Routine>, routines)
    OBSERVED(QStringList, problems) // one sentence for each record that can't be read
    OBSERVED(QStringList, running)
    OBSERVED(Runs, lastRuns)
    OBSERVED(Times, handled) // until when their runs have been dealt with
    OBSERVED(Notes, backupNotes) // on the models that stand in for their agents' own

    // Of all workspaces, the oldest first.
    OBSERVED(QList<ParkedQuestion>, questions)
    OBSERVED(QList<RoutineKeyWait>, keyWaits)

public:
    using Question = ParkedQuestion;
    using KeyWait = RoutineKeyWait;
    using Notify = std::function<void(const QString &title, const QString &body)>;
    using Done = std::function<void(const QString &trouble)>; // told why it failed; an empty text when it went well

    // The one of the program.
    static RoutineHost &shared();
    explicit RoutineHost(const Keys &keys = {{AppKeys::store()}}, KeyHealth &health = KeyHealth::shared());
    ~RoutineHost() override;

    // Until then nothing runs. What the user should know is told to `notify`.
    void start(const Notify &notify);

    // Everything here returns at once.
    Q_INVOKABLE void refresh();
    Q_INVOKABLE void runNow(const Routine &routine);
    void add(const RoutineDraft &draft, const Done &done);
    void save(const RoutineDraft &draft, const Routine &over, const Done &done); // `over` is what the draft was made of
    void setPaused(bool isPaused, const Routine &routine, const Done &done);
    void remove(const Routine &routine, const Done &done);

    // An ID that doesn't wait changes nothing.
    Q_INVOKABLE void answer(const QUuid &question, const ApprovalAnswer &answer);
    // Has a model say why it is asked. Nothing when none can.
    void explain(const Question &question, const std::function<void(const std::optional<QString> &reason)> &done);
    QList<Question> questions(const Routine &routine) const; // in the workspace on screen
    QStringList othersWaiting() const; // the names of other workspaces with questions
    // How a routine of the workspace on screen stands, in a word or by the time of its next run, which `next` leads in.
    QString status(const ListedRoutine &listed, const QDateTime &now, const QString &next = {}) const;

    // Those that still hold up routines of the workspace, by its handle.
    QList<KeyWait> keyWaits(const QString &workspace) const;
    // Lets the backup of the row stand in, and runs the routine again.
    void useBackup(const KeyWait &wait, const BlockedModel &row);
    void close(const KeyWait &wait);

private:
    struct Found;

    void look();
    void show(const Found &found, const Workspace &workspace);
    void change(const Workspace &workspace, const std::function<void()> &work, const Done &done);
    void notify(const QString &title, const QString &body) const;
    static QString placeOf(const Workspace &workspace);
    void tell(const RoutineRun &run, const Routine &routine, const Workspace &workspace);
    static ApprovalAnswer ask(const QPointer<RoutineHost> &host, const RoutineQuestion &asked);

    void lookIntoFailure(const Routine &routine, const Workspace &workspace);
    void settleFailure(const Routine &routine, const Workspace &workspace, const Model &model, const QString &agent);
    void runAgain(const Routine &routine, const Workspace &workspace, const Done &done);
    void dropKeyWaits(const std::function<bool(const KeyWait &)> &which);
    void dropKeyWaits(const Routine &routine, const Workspace &workspace);
    QString backupNote(const Model &model) const;

    const Keys keys_;
    KeyHealth &health_;
    Notify notify_;
    std::shared_ptr<RoutineScheduler> scheduler_; // none before the start
    QTimer again_; // looks for what is due
    QHash<QUuid, std::shared_ptr<Channel<ApprovalAnswer>>> waiting_; // exactly the questions that have no answer yet
    QMap<QString, QSet<QString>> known_; // by workspace, the routines that the last reading found there
    int readings_ = 0; // begun: only the latest counts
    Errands errands_;
};
