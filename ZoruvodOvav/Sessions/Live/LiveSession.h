#pragma once

#include "Sessions/Live/LiveChat.h"
#include "Sessions/Session.h"

// A session as screens watch and steer it.
class LiveSession : public LiveChat {
    Q_OBJECT

public:
    // A session and all that it has said so far.
    struct Opened : Said {
        std::shared_ptr<Session> session;
        explicit Opened(const std::shared_ptr<Session> &session);
    };
    // `before` is what was shown of the same chat until now.
    static std::shared_ptr<LiveSession> show(const Opened &opened, const LiveItems &before = LiveItems());

    const QString &id() const { return session_->id; }
    const std::shared_ptr<Session> &session() const { return session_; }
    const std::optional<TurnResult> &lastTurn() const { return lastTurn_; } // that returned one

    void send(const Prompt &prompt) override;
    // Has the brief written from which a session of its own starts. `then` is given it when that went well.
    void breakOut(const QString &purpose, const std::function<void(const Brief &brief)> &then);
    void compact();

    // `done` is told why it failed; an empty text when it went well.
    void rename(const QString &name, const std::function<void(const QString &trouble)> &done);

private:
    LiveSession(const Opened &opened, const LiveItems &before);
    Look lookAgain(qint64 known) const override;
    qint64 revision() const override { return session_->revision(); }

    // `prompt` is what the user gets back when the turn fails.
    void answer(const LiveItem &shown, const QString &prompt, const std::function<TurnResult(const OnEvent &)> &turn,
        const std::function<void()> &then = {});
    void show(const AgentEvent &event);
    bool finish(std::future<TurnResult> result, const QString &prompt);

    const std::shared_ptr<Session> session_;
    std::optional<TurnResult> lastTurn_;
};
