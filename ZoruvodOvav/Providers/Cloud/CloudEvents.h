#pragma once

#include "Providers/Cloud/CloudWork.h"

class CloudReply;

// Reads the event stream that answers one generation. Whatever it doesn't expect throws `CloudFailure`: a reply that costs is never guessed
// at. Streams of other services follow other rules.
struct CloudEvents {
    const QUuid key;
    const CloudService service{};
    const QSet<QString> offered{}; // the tools that may be called

    QList<CloudCall> calls{};
    QString text{};
    std::optional<CloudJob> job{}; // once it is settled
    bool finished = false;

    // Takes one line, without its end. True when the text has grown.
    bool line(const QByteArray &line);

    // A job as the service reports it. Fails unless it is this generation's.
    static CloudJob jobOf(const CloudReply &reply, const QUuid &key, const std::optional<CloudService> &service = {});

private:
    void call(const CloudReply &event, const Json &json);
};
