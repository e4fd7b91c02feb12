#pragma once

#include "Platform/Observed.h"
#include "Records/Workspace.h"
#include "Shared/Summons.h"

// A request that is being written. The words stay, also when the program ends, until a chat has begun with them.
class RequestDraft : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made for a workspace")
    Q_PROPERTY(QString words READ words WRITE setWords NOTIFY wordsChanged)
    OBSERVED(bool, isSending)
    OBSERVED(QString, trouble) // why no chat has begun with them, or wouldn't as it was meant

public:
    explicit RequestDraft(const Workspace &workspace) : workspace_(workspace) { }

    QString words() const;
    void setWords(const QString &words);
    Q_SIGNAL void wordsChanged();

    // `name` is whom it goes to.
    void send(const PersonnelChoice &who, const QString &name);
    // Whom it was written for is gone, and it would go to somebody else now: said until the user has chosen, also while they write on.
    void loseRecipient(const QString &name);
    void chooseRecipient();
    // No chat could begin.
    Q_SIGNAL void refused();

private:
    const Workspace workspace_;
    bool hasLostRecipient_ = false;
};
