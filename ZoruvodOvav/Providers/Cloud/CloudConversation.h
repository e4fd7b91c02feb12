#pragma once

#include "Providers/KeptConversation.h"

#include <atomic>

// A chat with the hosted model. It belongs to one account, and goes on only while that account's route is there. Unlike with the other
// vendors, the user's message joins the history only together with its reply.
class CloudConversation : public KeptConversation {
public:
    // `file` is the file of added models whose route is used.
    CloudConversation(const QList<Json> &history, const QString &file, const QString &instructions, const QList<ToolDefinition> &tools);

    ProviderReply send(const QString &prompt, const QList<Attachment> &attachments, const OnUpdate &onUpdate) override;
    ProviderReply send(const QList<ToolResult> &toolResults, const OnUpdate &onUpdate) override;
    void replaceHistory(qsizetype count, const QString &prompt, const QString &reply) override;

    // Whether somebody else has signed in since.
    bool isOfAnotherAccount() const;

    // How large the chat was with the last request. The service doesn't count tokens, so this is a share of the model's window.
    qint64 contextTokens() const;

private:
    ProviderReply exchange(const QList<Json> &added, const OnUpdate &onUpdate);
    bool hasCall(const QString &id) const;
    Json userMessage(const QString &text) const;

    const QString file_, instructions_;
    const QList<ToolDefinition> tools_;
    const QString owner_;
    std::atomic<double> fullness_ = 0;
};
