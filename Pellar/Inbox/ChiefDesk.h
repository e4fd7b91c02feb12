#pragma once

#include "Inbox/Inbox.h"

// Where the Chief of Staff answers for the user, in the workspaces that were handed over to it. Workspaces go by their handles.
class ChiefDesk : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("given to the views")
    OBSERVED(QStringList, takenOver) // in order; remembered
    OBSERVED(QList<QUuid>, deciding) // the questions that are being judged
    using Notes = QMap<QUuid, QString>;
    OBSERVED(Notes, left) // why some were left to the user

public:
    // The one of the program.
    static ChiefDesk &shared();
    explicit ChiefDesk(Inbox &inbox);
    // `judge` has a question decided as the user would decide it.
    using Judge = std::function<void(const InboxItem &item, const std::function<void(const RoutineJudgement &)> &then)>;
    ChiefDesk(Inbox &inbox, const Judge &judge);

    // From now on it looks at whatever waits.
    void start();

    Q_INVOKABLE void setTakenOver(bool isTakenOver, const QString &workspace);

private:
    void sweep();
    void decide(const InboxItem &item);
    void apply(const InboxItem &item, const RoutineJudgement &judgement);
    void leave(const QUuid &question, const QString &why);

    Inbox &inbox_;
    const Judge judge_;
    QSet<QUuid> judged_; // each question is taken up once
};
