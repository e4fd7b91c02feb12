#pragma once

#include "Providers/KeptConversation.h"
#include "Web/HTTPSession.h"

// A vendor's answer to one request, put together from its events.
class StreamedAnswer {
public:
    virtual ~StreamedAnswer() = default;

    // Gives what is known of the answer by then, as `HTTP::OnStreamed` does.
    virtual qint64 add(const Json &event, const OnUpdate &onUpdate) = 0;
    virtual Usage usage() const = 0; // as far as the vendor has told it

    // What came in the end. A paused answer goes on with the next request, if there is one.
    struct Result {
        QList<Json> messages{}; // that join the history
        QString text{};
        QList<Source> sources{};
        QList<ToolCall> calls{}; // only whole ones
        bool isCutOff = false; // it reached the most that one answer can hold
        bool lacksCall = false; // … in the middle of a call
        bool isPaused = false;
        QString trouble{}; // why it counts for nothing; mostly empty
        bool isWorthAnother = false; // asked again, the vendor may do better
    };
    virtual Result result(bool mayPause, const OnUpdate &onUpdate) = 0;
};

// What the conversations with the vendors' own APIs share: how a reply comes of one or more requests, and what becomes of an answer that is
// cut off, empty or refused.
class VendorConversation : public KeptConversation {
public:
    ProviderReply send(const QString &prompt, const QList<Attachment> &attachments, const OnUpdate &onUpdate) final;
    ProviderReply send(const QList<ToolResult> &toolResults, const OnUpdate &onUpdate) final;

    // Whether the vendor has found the chat too long for its model since the latest prompt, and not that prompt alone. How much the model
    // can hold is only guessed where the vendor doesn't name it.
    bool wasTooLong() const { return wasTooLong_; }

protected:
    // `settings` is all of a request but its messages, which follow it under the name `messages`.
    VendorConversation(const QString &vendor, const QString &apiKey, const Json &settings, const char *messages, const QList<Json> &history,
        const Shown &shown);

    virtual QString path() const = 0;
    virtual std::unique_ptr<StreamedAnswer> begin() const = 0;
    virtual Json message(const QString &prompt, const QList<Attachment> &attachments) const = 0;
    virtual QList<Json> messages(const QList<ToolResult> &results) = 0;
    // How a message of the history goes along with a request; nothing when it doesn't. `endedLast`: it was the last one of the request
    // before.
    virtual QByteArray asSent(const QByteArray &message, bool /* endedLast */) const { return message; }
    // The history without what the vendor refuses for its form, as older versions kept it; null for a message of which nothing is left.
    virtual QList<Json> mended(const QList<Json> &history) const = 0;
    // Whether the vendor can be asked again now that something was changed that it had refused.
    virtual bool yield(const HTTPReply &refusal);

    QByteArray settings_;

private:
    struct Sending;
    ProviderReply answer(bool isToResults, const OnUpdate &onUpdate);
    HTTPReply request(Sending &sending);
    QMap<qsizetype, QByteArray> mendedMessages() const;
    bool leaveOld(bool andResults);
    bool isMostlyOld() const;

    const QString vendor_, apiKey_;
    int cutOffs_ = 0; // answers in a row
    qsizetype sent_ = 0; // messages, with the request before
    qsizetype begun_ = 0; // messages, before the latest prompt
    QList<Json> whole_; // the chat before anything was left out for the request at hand
    bool wasTooLong_ = false;
    bool isMended_ = false; // on its way only: what is saved stays as it is
};
