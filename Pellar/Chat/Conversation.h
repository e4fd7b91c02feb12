#pragma once

#include "AIs/AppKeys.h"
#include "AIs/KeyBlock.h"
#include "Chat/Composer/ChatDrop.h"
#include "Chat/Composer/SlashMenu.h"
#include "Chat/Transcript/ChatTranscript.h"
#include "Permissions/Approvals.h"
#include "Sessions/LiveSession.h"
#include "Shared/InboxPlace.h"

// What a chat is made for. A new one has no session before the first message.
struct NewModelChat {
    std::optional<Model> model{}; // absent: the placeholder
    QString folder{}; // where its files go
    std::optional<SessionStore> store = SessionStore(); // absent: it isn't saved
};
struct NewAgentChat {
    Agent agent{};
    std::optional<Project> project{};
    QString title{};
    std::optional<QString> brief{};
    std::optional<SessionStore> store = SessionStore();
};
struct AgentsMainChat {
    Agent agent{};
};
struct SavedChat {
    SessionInfo info{};
    SessionStore store = SessionStore();
};

// The last thread that was broken out of a chat.
struct BrokenOut {
    Q_GADGET
    FIELD(QString, title)
    FIELD(QString, brief)
    FIELD(int, number) // how many there have been
public:
    bool operator==(const BrokenOut &) const = default;
};

// What is shown while nothing was said yet.
struct ChatGreeting {
    Q_GADGET
    FIELD(QString, symbol)
    FIELD(QString, words)
public:
    bool operator==(const ChatGreeting &) const = default;
};

// One chat as its views know it: it opens or starts the session behind it, hands it the user's messages, and holds a message back
// while its model can't answer. A turn goes on when the chat is let go of; `close` ends it.
class Conversation : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made for a chat of a certain kind")
    Q_PROPERTY(ChatLines *lines READ lines CONSTANT)
    Q_PROPERTY(Approvals *approvals READ approvals CONSTANT)
    Q_PROPERTY(QString partner READ partner CONSTANT)
    Q_PROPERTY(ChatGreeting greeting READ greeting CONSTANT)
    OBSERVED(bool, isBusy) // with a turn, or with opening its session
    OBSERVED(bool, opening) // what was said before
    OBSERVED(QString, failure)
    OBSERVED(QString, unsent) // a message that is given back
    OBSERVED(QString, workingNote)
    OBSERVED(QString, name)
    OBSERVED(InboxPlace, place)
    OBSERVED(QDateTime, lastSent)
    OPTIONAL_OBSERVED(KeyBlock, keyBlock) // these two hold a message back until the user has decided
    OPTIONAL_OBSERVED(DefaultsBack, defaultsBack)
    OPTIONAL_OBSERVED(BrokenOut, brokenOut)

public:
    using Kind = std::variant<NewModelChat, NewAgentChat, AgentsMainChat, SavedChat>;
    explicit Conversation(
        const Kind &kind, const Keys &keys = {{AppKeys::store()}}, KeyHealth &health = KeyHealth::shared(), QObject *parent = nullptr);
    ~Conversation() override { approvals_.refuseAll(); }

    const Kind &kind() const { return kind_; }
    const Workspace &workspace() const { return workspace_; }
    const std::shared_ptr<LiveSession> &live() const { return live_; } // none before the session stands
    Approvals *approvals() { return &approvals_; }
    ChatLines *lines() { return &transcript_.lines(); }
    const ChatTranscript &transcript() const { return transcript_; }

    QString partner() const; // whom the user talks to
    QString agentHandle() const; // empty without an agent
    ChatGreeting greeting() const;

    // What the agents of this chat see of the web. Holds for sessions that begin afterwards.
    void setBrowser(const std::shared_ptr<BrowserHost> &browser) { browser_ = browser; }

    Q_INVOKABLE void send(const QString &text, const QStringList &files = {});
    Q_INVOKABLE void stop();
    void close();
    Q_INVOKABLE void answer(const QUuid &question, const ApprovalAnswer &answer) { approvals_.answer(question, answer); }
    // Shows what was said in another window. Views call it when theirs becomes active.
    Q_INVOKABLE void refresh();

    Q_INVOKABLE QList<SlashItem> slashItems() const;
    ChatDrop::Verdict verdict(const QList<ChatDrop::Kind> &dropped) const;

    // Finds out whether a failed turn was the provider's doing, and says so.
    Q_INVOKABLE void lookIntoFailure();
    Q_INVOKABLE void useBackup(const BlockedModel &blocked);
    Q_INVOKABLE void closeKeyBlock();
    Q_INVOKABLE void settleDefaults(bool switchesBack);

private:
    struct Message;
    struct Opened;
    struct Opener;

    template <class Type>
    const Type *as() const
    {
        return std::get_if<Type>(&kind_);
    }
    const Agent *agent() const; // none for a chat with a model alone, and for a saved one
    std::optional<Model> ownModel() const;
    QList<Skill> skills() const;

    template <class Work, class Then>
    void prepare(const QString &text, Work work, Then then);
    void open(const QString &text, bool needsKey, const std::function<void()> &then);
    void sendWhole(const QString &text, const QStringList &files);
    void hand(const QString &text, const QList<Attachment> &attachments);
    void deliver(const Message &message);
    void refuse(const QString &text, const QString &why);
    void update();
    QString noteOfWork() const;

    std::optional<KeyBlock> blocked(const QString &text, const QStringList &files);
    void sendHeld(const QString &text, const QStringList &files);

    const Kind kind_;
    const Keys keys_;
    KeyHealth &health_;
    const Workspace workspace_ = Workspaces::current();
    std::shared_ptr<BrowserHost> browser_;
    std::shared_ptr<LiveSession> live_;
    bool isStale_ = false; // the session is only there to be read: it has to be opened again before it can answer
    std::optional<Model> model_, standIn_; // with which the session was, or will be, opened
    Approvals approvals_;
    ChatTranscript transcript_;

    QString first_; // the message that began the chat here
    QString waiting_; // the message that is being prepared
    QString trouble_;
    bool isStarting_ = false;
    Errand errand_;
};
