#pragma once

#include "Connectors/Desktop/Mail/MailSession.h"
#include "Connectors/Desktop/MailStore.h"

// Sends letters over the servers that are set up for it.
class MailSending {
public:
    MailSending(MailSession &session, const Sources &sources, const GLibWork &work) : session_(session), sources_(sources), work_(work) { }

    struct Sent {
        std::shared_ptr<CamelMimeMessage> message;
        std::shared_ptr<ESource> identity; // who has written it
        bool isKept = false; // by the server itself
    };
    Sent send(const NewLetter &letter) const;
    QString usualSender() const;

private:
    std::shared_ptr<ESource> identity(const std::optional<QString> &address) const;

    MailSession &session_;
    const Sources &sources_;
    const GLibWork &work_;
};
