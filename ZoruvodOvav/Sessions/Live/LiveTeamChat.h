#pragma once

#include "Sessions/Groups/TeamChat.h"
#include "Sessions/Live/LiveChat.h"

// A chat of a team or of a project as screens watch and steer it.
class LiveTeamChat : public LiveChat {
    Q_OBJECT

public:
    // A chat and the latest that was said in it.
    struct Opened : Said {
        std::shared_ptr<TeamChat> chat;
        explicit Opened(const std::shared_ptr<TeamChat> &chat);
    };
    static std::shared_ptr<LiveTeamChat> show(const Opened &opened);

    QString id() const { return chat_->team.handle + '/' + chat_->id; }
    const std::shared_ptr<TeamChat> &chat() const { return chat_; }

    // A message that isn't in the chat's record comes back as `unsent`, and isn't among the items any more.
    void send(const Prompt &prompt) override;
    // Has a chat of its own begun from a brief. `then` is given it when that went well.
    void breakOut(const QString &topic, const std::function<void(const TeamChatInfo &)> &then);

private:
    explicit LiveTeamChat(const Opened &opened);
    Look lookAgain(qint64 known) const override;
    qint64 revision() const override { return chat_->revision(); }

    // `message` is what the user gets back when the chat didn't hear it, `stopped` the notice after a Stop.
    template <class Turn, class Then>
    void answer(const LiveItem &shown, const QString &message, const QString &stopped, Turn turn, Then then);
    void giveBack(const QString &message);
    void show(const TeamChatEvent &event);

    const std::shared_ptr<TeamChat> chat_;
    bool isHeard_ = false; // the message of the last turn is in the chat
    qsizetype turnBegan_ = 0; // where the items of whoever speaks begin
};
