#pragma once

#include "Providers/Model.h"
#include "Providers/ToolCall.h"
#include "Providers/ToolStep.h"
#include "Web/HTTPReply.h"

#include <functional>
#include <memory>
#include <variant>

// A web page that a reply cites.
struct Source {
    Q_GADGET
    FIELD(QString, title)
    FIELD(QString, url)
public:
    bool operator==(const Source &) const = default;
};

// How a reply comes along while it streams.
struct ProviderUpdate {
    struct Text {
        QString piece; // only what is new
    };
    struct Thinking {
        QString piece;
    };
    // Tools that the vendor runs on its own side.
    struct ToolCall {
        QString name;
        QString input;
    };
    struct ToolResult {
        QString name;
        QString input;
        QString summary;
        bool succeeded = true;
    };
    struct Retrying {
        QString sentence;
    };
    // A request begins to be answered; one reply can take several. When its stream broke and the answer begins anew, what it had brought
    // so far counts no more.
    struct Begins {
        bool isAnew = false;
    };
    // What a send has taken that ends without a reply, as when it is stopped.
    struct Spent {
        Usage usage;
    };
    std::variant<Text, Thinking, ToolCall, ToolResult, Retrying, Begins, Spent> what;
};
using OnUpdate = std::function<void(const ProviderUpdate &)>;

// The result of one send. Any status but 200 to 299 is a failed reply, whose body says what the vendor answered.
struct ProviderReply {
    HTTPReply http{};
    QString text{};
    QList<Source> sources{};
    Usage usage{};
    Usage before{}; // the part of it that went to earlier requests, when the reply took several
    QList<ToolCall> toolCalls{}; // none: the model has answered

    // How large the chat is now. Each request holds all of it, so only the last one tells.
    qint64 contextTokens() const { return usage.input + usage.output - before.input - before.output; }

    // Why there is no answer, in the vendor's own words as far as it had any. Continues a sentence: "(HTTP 400). Your credit balance is too
    // low."
    QString whyFailed() const;

    // For an answer that came and can't be one.
    static ProviderReply failed(const QString &why);
};

// One line of a conversation as people see it.
struct TranscriptEntry {
    enum class Role { User, Model, Summary };

    Role role = Role::User;
    QString text{};
    std::optional<QDateTime> at{};
    QList<ToolStep> tools{};
    bool operator==(const TranscriptEntry &) const = default;
};

// One chat with one model. One send runs at a time, on the thread that calls it; it blocks, and ends with `Cancelled` when its
// work is stopped. Everything else answers at once, from any thread, while a send runs.
class ProviderConversation {
public:
    virtual ~ProviderConversation() = default;

    // The prompt, and then the reply, join the history. After a failure the prompt stays there: whoever sends remembers the
    // count before and rewinds to it. `onUpdate` is called on the sending thread, never after the send has ended.
    virtual ProviderReply send(const QString &prompt, const QList<Attachment> &attachments, const OnUpdate &onUpdate) = 0;
    ProviderReply send(const QString &prompt, const OnUpdate &onUpdate) { return send(prompt, {}, onUpdate); }

    // Answers every call of the last reply.
    virtual ProviderReply send(const QList<ToolResult> &toolResults, const OnUpdate &onUpdate) = 0;

    // The messages in the vendor's own form, the oldest first. A stored format: what a vendor sent is kept whole.
    virtual QList<Json> history() const = 0;
    virtual qsizetype historyCount() const = 0;
    virtual void rewind(qsizetype count) = 0;
    // The JSON text of the newest message that has this piece in it; empty when none has.
    virtual QByteArray newestWith(const QByteArray &piece) const = 0;

    // The user's messages and the model's texts, in the order of the history.
    virtual QList<TranscriptEntry> transcript() const = 0;
    virtual qsizetype transcriptCount() const = 0;

    // Puts two messages in the place of the first `count`.
    virtual void replaceHistory(qsizetype count, const QString &prompt, const QString &reply) = 0;
    void replaceHistory(const QString &prompt, const QString &reply) { replaceHistory(historyCount(), prompt, reply); }
};

// A vendor, the placeholder on this computer, or the hosted service. Each is one object without state.
class Provider {
public:
    virtual ~Provider() = default;

    virtual QString name() const = 0;
    virtual QString keyName() const = 0; // under which the user's key is kept; empty when none is needed
    virtual bool isLocal() const { return false; }
    virtual QList<Model> models() const = 0;
    // `history` is one that an earlier conversation of this provider gave; empty for a new chat.
    virtual std::unique_ptr<ProviderConversation> conversation(const QString &apiKey, const Model &model,
        const QList<ToolDefinition> &tools, const QString &instructions, const QList<Json> &history = {}) const = 0;
};
