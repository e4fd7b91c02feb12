#pragma once

#include "Providers/Provider.h"

#include <mutex>

// What every conversation does alike: it keeps the messages, and of each the line that people see.
// A message is written as JSON once, when it joins, always in the same form. The whole history goes with every request, so a large
// attachment isn't encoded again and again, and a vendor's cache finds the bytes that it knows.
class KeptConversation : public ProviderConversation {
public:
    // Stands for what a tool has answered, once a chat is too long to be sent whole. Short answers stay: they tell what was done.
    static constexpr auto leftOut = "(This was left out to make room. Look again if you still need it.)";
    static constexpr qsizetype shortAnswer = 1000; // characters

    // What people see of a message, if anything.
    using Shown = std::function<std::optional<TranscriptEntry>(const Json &message)>;

    QList<Json> history() const override;
    qsizetype historyCount() const override;
    void rewind(qsizetype count) override;
    QByteArray newestWith(const QByteArray &piece) const override;
    QList<TranscriptEntry> transcript() const override;
    qsizetype transcriptCount() const override;

protected:
    KeptConversation(const QList<Json> &history, const Shown &shown);

    void append(const QList<Json> &messages);
    void replaceFirst(qsizetype count, const QList<Json> &messages);

    // The newest message that is meant; null when there is none. `holding` is a piece of its JSON text: what lacks it needn't be read.
    Json last(const std::function<bool(const Json &)> &isMeant, const QByteArray &holding = {}) const;

    // The last `most` messages, the oldest first.
    QList<Json> newest(qsizetype most) const;

    // The history as one JSON list, between two other pieces of a text. `asSent` may change a message for this once, or leave it out by
    // giving nothing.
    using AsSent = std::function<QByteArray(const QByteArray &json, qsizetype at)>;
    QByteArray written(const QByteArray &before = {}, const QByteArray &after = {}, const AsSent &asSent = {}) const;

private:
    struct Message {
        QByteArray json;
        std::optional<TranscriptEntry> shown;
    };
    QList<Message> kept(const QList<Json> &messages) const;
    static Json readBack(const Message &message);
    QList<Message> messages() const;

    const Shown shown_;
    mutable std::mutex mutex_; // held only for a moment: views ask while a send waits for its vendor
    QList<Message> messages_;
};
