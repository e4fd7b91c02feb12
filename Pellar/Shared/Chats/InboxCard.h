#pragma once

#include "Shared/Chats/InboxPlace.h"

#include <QDateTime>
#include <QUuid>

// A question for the user in a few plain lines: as the inbox shows it and, once it is answered, as the archive keeps it.
struct InboxCard {
    Q_GADGET
    FIELD(QUuid, id) // of the question
    FIELD(QDateTime, asked)
    FIELD(QString, partner) // whom the user talks to in the chat
    FIELD(QString, chat) // its name
    FIELD(QString, caller) // who asks, when it isn't the chat's own agent
    FIELD(QString, tool)
    FIELD(QString, question)
    FIELD(QString, subject) // the command, the path, the address
    FIELD(QString, why)
    FIELD(QString, request) // what the user had asked for
    FIELD(InboxPlace, place)
    OPTIONAL_FIELD(QString, answer) // these four once it is decided
    OPTIONAL_FIELD(QDateTime, answered)
    OPTIONAL_FIELD(QString, by) // absent when the user did
    OPTIONAL_FIELD(QString, note)
    FIELD(bool, isGone) // its chat was removed since; isn't kept
    Q_PROPERTY(bool isRoutines READ isRoutines)
    Q_PROPERTY(bool canBeOpened READ canBeOpened)
    Q_PROPERTY(bool wasAllowed READ wasAllowed)
public:
    bool isRoutines() const;
    bool canBeOpened() const { return !isGone && place.kind != InboxPlace::Kind::Nowhere; }
    bool wasAllowed() const { return answer && (answer->startsWith("Yes") || answer == "Added"); }

    Json json() const;
    // Nothing when a part is missing, or another thing than it should be.
    static std::optional<InboxCard> read(const Json &json);
    bool operator==(const InboxCard &) const = default;
};
