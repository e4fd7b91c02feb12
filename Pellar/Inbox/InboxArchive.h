#pragma once

#include "Platform/Errands.h"
#include "Platform/Files.h"
#include "Platform/Observed.h"
#include "Platform/Rows.h"
#include "Records/Workspace.h"
#include "Shared/Chats/InboxCard.h"

#include <QtQml/qqmlregistration.h>

// What was decided in one workspace within the last seven days, by the user or for the user.
class InboxArchive : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made for a workspace")
    Q_PROPERTY(QAbstractItemModel *cards READ cards CONSTANT) // of InboxCard, the latest decision first
    OBSERVED(int, allowed) // by the Chief of Staff
    OBSERVED(int, refused)

public:
    static constexpr auto chief = "Pellar"; // as the one who decided

    explicit InboxArchive(const Workspace &workspace);

    Rows<InboxCard, &InboxCard::id> *cards() { return &cards_; }
    // Reads it anew, without what is too old by now.
    Q_INVOKABLE void refresh() { run({}); }

    // Takes up a decision in words. `by` is empty when the user made it. Returns at once.
    void keep(const InboxCard &card, const QString &answer, const QString &by = {}, const QString &note = {},
        const QDateTime &now = QDateTime::currentDateTimeUtc());

    static QList<InboxCard> recent(const QList<InboxCard> &cards, const QDateTime &now);

private:
    void run(const std::optional<InboxCard> &decided);

    const Workspace workspace_;
    Rows<InboxCard, &InboxCard::id> cards_;
    int shown_ = 0; // the pass over the file whose cards are shown
    std::optional<Files::Stamp> known_; // as the file was then
    Errands errands_;
};
