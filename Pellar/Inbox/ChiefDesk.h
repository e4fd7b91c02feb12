#pragma once

#include "Inbox/Inbox.h"

// Where the Chief of Staff answers for the user, in the workspaces that were handed over.
class ChiefDesk : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("given to the views")
    OBSERVED(QStringList, takenOver) // the handles of the workspaces, in order
    OBSERVED(QList<QUuid>, deciding) // the questions that are being judged
    using Notes = QMap<QUuid, QString>;
    OBSERVED(Notes, left) // why some were left to the user

public:
    // The one of the program.
    static ChiefDesk &shared();
    explicit ChiefDesk(Inbox &inbox);

    // Looks at what waits, again and again, until the program ends.
    void start();

    Q_INVOKABLE void setTakenOver(bool isTakenOver, const QString &workspace);
    Q_INVOKABLE bool isDeciding(const QUuid &question) const { return deciding().contains(question); }
    // Empty when it wasn't left.
    Q_INVOKABLE QString noteOf(const QUuid &question) const { return left().value(question); }

private:
    Inbox &inbox_;
};
