#pragma once

#include "AIs/Keys/KeyBlock.h"
#include "Chat/ChatOpener.h"
#include "Chat/Composer/ChatDraft.h"

// The models that a chat thinks with. When one of them can't answer, or the user's defaults work again, a card asks the user, and what is
// to be sent waits: then it goes on, or is given back.
class ChatBrain : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("belongs to a chat")
    OPTIONAL_OBSERVED(KeyBlock, keyBlock) // the two cards
    OPTIONAL_OBSERVED(DefaultsBack, defaultsBack)

public:
    // `kind`, `speakers` and `live` are the chat's own, and change there.
    ChatBrain(const ChatKind &kind, const ChatSpeakers &speakers, const std::shared_ptr<LiveChat> &live, KeyHealth &health);

    std::optional<Model> model() const; // that the chat talks to; where several agents speak, its lead's
    std::optional<Model> opener() const { return standIn_ ? standIn_ : model_; } // with which the session was, or will be, opened
    Q_SIGNAL void changed(); // that one
    void setBusy(bool isBusy) { isBusy_ = isBusy; } // the chat is

    // Whether the message may go on. If not, it waits for what the user decides.
    bool lets(const ChatMessage &message);
    Q_SIGNAL void goesOn();
    Q_SIGNAL void givesBack(const QString &why); // without a reason it was the user's wish
    Q_SIGNAL void failed(const QString &why); // to do what the user chose: the card stays

    // Finds out whether a failed turn was the provider's doing, and says so.
    Q_INVOKABLE void lookIntoFailure();
    Q_INVOKABLE void useBackup(const BlockedModel &blocked);
    Q_INVOKABLE void closeKeyBlock();
    Q_INVOKABLE void settleDefaults(bool switchesBack);

private:
    std::optional<KeyBlock> blocked(const QString &text, const QStringList &files);

    const ChatKind &kind_;
    const ChatSpeakers &speakers_;
    const std::shared_ptr<LiveChat> &live_;
    KeyHealth &health_;
    std::optional<Model> model_, standIn_;
    bool isBusy_ = false;
};
