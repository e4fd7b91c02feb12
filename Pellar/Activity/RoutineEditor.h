#pragma once

#include "Activity/RoutineFollower.h"
#include "Platform/Settable.h"

// The form in which the user makes a routine or changes one. What was typed outlives it: whoever leaves the form half filled in finds it
// again, until it is saved or given up.
class RoutineEditor : public RoutineFollower {
    Q_OBJECT
    QML_ELEMENT
    OBSERVED(bool, isOpen)
    OPTIONAL_OBSERVED(Routine, routine) // the one that is changed, as it was last read; absent for a new one
    Q_PROPERTY(RoutineDraft draft READ draft WRITE setDraft NOTIFY draftChanged)
    SETTABLE(QDateTime, now, QDateTime::currentDateTimeUtc())

    OBSERVED(QString, preview) // the schedule in words, with its next runs
    OBSERVED(QString, problem) // why no routine can have this schedule
    OBSERVED(bool, canSave)
    OBSERVED(bool, isSaving)
    OBSERVED(QString, trouble) // why it couldn't be saved

    // What there is to choose from: handles, and their names.
    OBSERVED(QStringList, doers) // an empty one is the Chief of Staff
    OBSERVED(QVariantMap, doerNames)
    OBSERVED(QStringList, projects) // an empty one is none
    OBSERVED(QVariantMap, projectNames)
    OBSERVED(QList<int>, limits)

public:
    explicit RoutineEditor(QObject *parent = nullptr);

    const RoutineDraft &draft() const { return draft_; }
    void setDraft(const RoutineDraft &draft);
    Q_SIGNAL void draftChanged();

    Q_INVOKABLE void add();
    Q_INVOKABLE void change(const Routine &routine);
    Q_INVOKABLE void leave() { set_isOpen(false); }
    Q_INVOKABLE void giveUp(); // what was typed is gone
    Q_INVOKABLE void save();

    Q_INVOKABLE static QList<int> spans() { return RoutineDraft::spans(); }
    Q_INVOKABLE static QString weekday(int day) { return RoutineDraft::weekdayNames().value(day); }
    Q_INVOKABLE static QString limitInWords(int minutes) { return RoutineDraft::words(minutes); }

private:
    void open(const std::optional<Routine> &routine);
    void follow();
    void update();
    void list();
    void findDoers(bool isOtherProject);

    Workspace workspace_; // that the form belongs to
    RoutineDraft draft_;
    QList<Agent> agents_; // that can do it
    QList<Project> known_;
    Errand findingDoers_, findingProjects_; // the latest
};
