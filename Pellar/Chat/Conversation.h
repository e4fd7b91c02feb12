#pragma once

#include "AIs/Keys/AppKeys.h"
#include "Chat/ChatBrain.h"
#include "Chat/Composer/ChatDrop.h"
#include "Chat/Composer/Drafts.h"
#include "Chat/Composer/SlashCommands.h"
#include "Chat/MessageOnItsWay.h"
#include "Chat/Transcript/ChatTranscript.h"
#include "Made/MadeShown.h"
#include "Permissions/Approvals.h"

// The last thread that was broken out of a chat.
struct BrokenOut {
    Q_GADGET
    FIELD(QString, title)
    FIELD(Brief, brief)
    FIELD(int, number) // how many there have been
    FIELD(QString, chat) // of a team or project: the ID of the chat that has begun; else a chat with the agent is to begin
    FIELD(QStringList, files) // that were attached, for a chat with the agent
public:
    bool operator==(const BrokenOut &) const = default;
};

// One chat as its views know it: it opens or starts the session behind it, and hands it the user's messages. A turn goes on when the chat
// is let go of; `close` ends it.
class Conversation : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made for a chat of a certain kind")
    Q_PROPERTY(ChatLines *lines READ lines CONSTANT)
    Q_PROPERTY(Approvals *approvals READ approvals CONSTANT)
    Q_PROPERTY(ChatDraft *draft READ draft CONSTANT)
    Q_PROPERTY(ChatBrain *brain READ brain CONSTANT)
    Q_PROPERTY(SlashCommands *commands READ commands CONSTANT)
    Q_PROPERTY(MadeShown *made READ made CONSTANT)
    Q_PROPERTY(QVariantMap voices READ voices NOTIFY voicesChanged) // the agents who may have spoken where several do, by handle
    Q_PROPERTY(QString answering READ answering NOTIFY voicesChanged) // the name of the one who answers, or empty
    OBSERVED(bool, isBusy) // with a turn, or with opening its session
    OBSERVED(bool, opening) // what was said before
    OBSERVED(QString, failure)
    OBSERVED(QString, unsent) // a message that is given back
    OBSERVED(bool, wasStopped) // by the user, in the last turn
    OBSERVED(bool, hasNews) // a turn has ended here, and no screen reader has said what came of it
    OBSERVED(QString, workingNote)
    OBSERVED(bool, asksForAnother) // the question comes from an agent whose steps aren't shown here
    OBSERVED(QString, name)
    OBSERVED(QString, partner) // whom the user talks to
    OBSERVED(ChatGreeting, greeting)
    OBSERVED(InboxPlace, place)
    OBSERVED(QDateTime, lastSent)
    OPTIONAL_OBSERVED(BrokenOut, brokenOut)
    // Whose turn is shown, and can be stopped and answered: this one's, or while a turn runs in another window of the same chat, that
    // one's.
    Q_PROPERTY(Conversation *atWork READ atWork NOTIFY atWorkChanged)

public:
    using Kind = ChatKind;
    explicit Conversation(
        const Kind &kind, const Keys &keys = {{AppKeys::store()}}, KeyHealth &health = KeyHealth::shared(), QObject *parent = nullptr);
    ~Conversation() override;

    const ChatDescription &description() const { return description_; }
    const Workspace &workspace() const { return workspace_; }
    // What is behind the chat: a session, or a chat of several agents. None before it was opened.
    std::shared_ptr<LiveSession> live() const { return std::dynamic_pointer_cast<LiveSession>(chat_); }
    std::shared_ptr<LiveTeamChat> group() const { return std::dynamic_pointer_cast<LiveTeamChat>(chat_); }
    Approvals *approvals() { return &approvals_; }
    ChatLines *lines() { return &transcript_.lines(); }
    const ChatTranscript &transcript() const { return transcript_; }
    ChatDraft *draft() const { return draft_.get(); }
    ChatBrain *brain() { return &brain_; }
    SlashCommands *commands() { return &commands_; }
    MadeShown *made() { return &made_; }
    QVariantMap voices() const;
    QString answering() const;
    Q_SIGNAL void voicesChanged();
    Conversation *atWork() { return elsewhere_ ? elsewhere_.data() : this; }
    Q_SIGNAL void atWorkChanged();
    Q_SIGNAL void isTurnChanged(); // one has begun here, or ended

    // What the agents of this chat see of the web. Holds for sessions that begin afterwards.
    void setBrowser(const std::shared_ptr<BrowserHost> &browser) { browser_ = browser; }

    Q_INVOKABLE void send(const QString &text, const QStringList &files = {});
    Q_INVOKABLE void stop();
    // The answer that has come, as it is read out; each once.
    Q_INVOKABLE QString takeNews();
    bool isAtWork() const; // answers, or asks the user something
    // For good. `ended` is called when all work has ended, also after the chat itself has gone.
    void close(const std::function<void()> &ended = [] {});
    // Before it is closed: its folder is gone, or somebody else's by now.
    void abandon() const;
    Q_SIGNAL void closed(); // whoever holds or shows the chat lets it go, later than in this call
    Q_INVOKABLE void answer(const QUuid &question, const ApprovalAnswer &answer) { approvals_.answer(question, answer); }
    // Shows what was said in another window, or by agents among themselves. Views call it while the chat is seen.
    Q_INVOKABLE void follow();
    // The same, and looks after the files that were made. Views call it when their window becomes active.
    Q_INVOKABLE void refresh();
    // The records of the workspace, as they are by now: takes what has changed about whom the chat is with. A main chat is opened anew
    // for that, when a turn that runs there has ended.
    void renew(const QList<Agent> &agents);
    void renew(const QList<Team> &teams);
    void renew(const QList<Project> &projects);
    // Who speaks here, and who answers, may have changed since.
    void hearSpeakers();

    // Whether what its agents ask comes at once, and not one after the other.
    void askAllAtOnce(bool all) { questionTurns_->openFor(all); }

    ChatDrop::Verdict verdict(const QList<ChatDrop::Kind> &dropped) const;

private:
    struct Message;

    template <class Type>
    const Type *as() const
    {
        return std::get_if<Type>(&kind_);
    }
    void describe();
    void take(const ChatSpeakers &speakers);
    void show(const OpenedChat &opened, int renewals);

    std::function<OpenedChat()> opener(bool needsKey);
    void open();
    void sendTaken();
    void hand(const Message &message);
    void deliver(const Message &message);
    void update();
    void lookElsewhere();
    void watch();
    QString noteOfWork() const;

    Kind kind_;
    ChatDescription description_;
    const Keys keys_;
    const Workspace workspace_ = Workspaces::current();
    const std::shared_ptr<ChatDraft> draft_;
    MessageOnItsWay message_{draft_};
    SlashCommands commands_{workspace_, ChatDescription::of(kind_).carriesOn};
    MadeShown made_{workspace_};
    std::shared_ptr<BrowserHost> browser_;
    std::shared_ptr<LiveChat> chat_;
    QPointer<Conversation> elsewhere_; // the same chat in another window, while a turn runs there
    std::shared_ptr<LiveChat> begunElsewhere_; // is shown until this one can be opened
    ChatSpeakers speakers_;
    ChatBrain brain_;
    bool isStale_ = false; // the session has to be opened again before it can answer
    int renewals_ = 0; // of the agent
    bool isTurn_ = false; // one was running when that was looked at last
    int heard_ = 0; // the last line of which there were news
    Approvals approvals_;
    const std::shared_ptr<QuestionTurns> questionTurns_ = std::make_shared<QuestionTurns>();
    ChatTranscript transcript_;

    QString first_; // the message that began the chat here
    QString trouble_; // why the chat couldn't be opened, or a message not be sent
    Errand reading_; // of what was said before
    Errand hearing_; // of who speaks here
};
