#pragma once

#include "Platform/Wording.h"

#include <QDateTime>
#include <QHash>
#include <QList>
#include <QStringList>
#include <memory>
#include <optional>
#include <stop_token>

struct MailAccount {
    QString id;
    QString name;
    QString address; // that it writes from
    QString kind; // "imap"
    bool isEnabled = true;
};

struct Mailbox {
    QString path; // "Vendors/GoDaddy"
    std::optional<int> unread; // absent: it takes too long to count them
};

struct Letter {
    QString number; // within its mailbox
    QString subject;
    QString from;
    std::optional<QDateTime> date;
    bool isRead = false;
    bool isFlagged = false;

    // Of one that was read whole. What is too long to be fetched for its beginning has no text.
    QStringList to;
    QStringList cc;
    QStringList attachments;
    QString text;
    bool isHTML = false;
};

struct LetterQuery {
    bool unreadOnly = false;
    QString search; // in subject and sender
    qsizetype limit = 20;
    bool withText = false;
};

struct NewLetter {
    QStringList to;
    QStringList cc;
    QStringList bcc;
    QString subject;
    QString text;
    std::optional<QString> from; // absent: the account's usual address
};

// The mail accounts that the user has set up on the desktop, for one piece of work. All of it blocks, ends with `Cancelled` when the work
// is stopped, and fails after two minutes or with the server's own reason.
class MailStore {
public:
    static std::shared_ptr<MailStore> open();
    virtual ~MailStore() = default;

    virtual QList<MailAccount> accounts() = 0;
    virtual QList<Mailbox> mailboxes(const MailAccount &account, bool counted) = 0;

    struct Letters {
        qsizetype total = 0; // all that there are
        QList<Letter> newest;
    };
    virtual Letters letters(const MailAccount &account, const QString &mailbox, const LetterQuery &query) = 0;
    virtual Letter letter(const MailAccount &account, const QString &mailbox, const QString &number) = 0;

    // As far as they are known here, without their texts. Asks no server.
    virtual QList<Letter> heads(const MailAccount &account, const QString &mailbox, const QStringList &numbers) = 0;

    // Why letters aren't as they should be, by number. All others are when these return.
    using Troubles = QHash<QString, QString>;
    virtual Troubles move(const MailAccount &account, const QString &mailbox, const QStringList &numbers, const MailAccount &to,
        const QString &toMailbox) = 0;
    virtual Troubles mark(const MailAccount &account, const QString &mailbox, const QStringList &numbers, std::optional<bool> read,
        std::optional<bool> flagged) = 0;

    virtual std::optional<QString> trash(const MailAccount &account) = 0; // the mailbox that really is it
    virtual void create(const MailAccount &account, const QString &mailbox) = 0;

    virtual QString usualSender() = 0; // the address of letters that name none

    // When it returns, the server has taken the letter for everybody. Says what went wrong with the copy for the user.
    virtual QString send(const NewLetter &letter) = 0;
};

inline const QString noMail =
    "the desktop's mail service is missing on this " MACHINE ". The user can install the package evolution-data-server.";

// The one function that the part offers. What it knows of the mailboxes it keeps in the folder.
using MakeMailStore = MailStore *(const QString &folder, std::stop_token stop);
