#pragma once

#include "Providers/AddedModel.h"

#include <QSet>
#include <mutex>
#include <variant>

// What a tool call would do, in the terms of the permission rules.
struct PermissionRequest {
    enum class Matching { Command, Path, Domain, Name };
    struct Action {
        QString text{};
        bool writesToFile = false; // never covered by an allow rule
        bool operator==(const Action &) const = default;
    };

    QString tool{}; // the word that a rule begins with: "Terminal", "Read", "Edit" …
    QString subject{}; // the command line, the path, the address
    std::optional<QList<Action>> actions{}; // absent when the subject can't be taken apart
    QString question{};
    std::optional<QString> preview{}; // what exactly would be done
    Matching matching = Matching::Name;
    QStringList wideRules{}; // broader rules that may be offered too
    QString plain{}; // the question in plain words; may be empty
    bool onlyReads = false;
    bool holdsForSession = false; // a yes also allows all later ones like it in the session
    QByteArray replaced{}; // tells one state of the file that would be replaced from another: a preview may show only its beginning
    bool operator==(const PermissionRequest &) const = default;
};

// One item of a request that the user may leave out.
struct ApprovalChoice {
    Q_GADGET
    FIELD(QString, title)
    FIELD(QString, detail)
public:
    bool operator==(const ApprovalChoice &) const = default;
};

// An offer to add a model that a task needs.
struct ModelOffer {
    Q_GADGET
    FIELD(AddedModel, model)
    FIELD(QString, why)
public:
    bool operator==(const ModelOffer &) const = default;
};

// A question that waits for the user.
struct ApprovalRequest {
    Q_GADGET
    FIELD(QString, tool)
    FIELD(QString, subject)
    FIELD(QString, question)
    OPTIONAL_FIELD(QString, preview)
    FIELD(QStringList, rules) // what an "always" adds; empty when none can be offered
    FIELD(QString, agent) // "@" and the asking agent's handle, or empty
    FIELD(QStringList, wideRules)
    FIELD(bool, userOnly) // nobody may decide it on the user's behalf
    FIELD(bool, forSession) // an "always" holds until the session ends
    OPTIONAL_FIELD(ModelOffer, offer)
    FIELD(QString, plain)
    FIELD(QString, why)
    FIELD(QList<ApprovalChoice>, choices)
public:
    // The question in plain words, for tools that word none themselves.
    static QString plainly(const QString &tool, const QString &subject, const QString &question);
    bool operator==(const ApprovalRequest &) const = default;
};

struct ApprovalAnswer {
    // Nobody answered: the work was stopped, or the chat closed. It counts as no, but isn't the user's word.
    struct None {
        bool operator==(const None &) const = default;
    };
    struct Yes {
        bool operator==(const Yes &) const = default;
    };
    struct No {
        std::optional<QString> chiefs{}; // the reason, when the Chief of Staff said it for the user
        bool operator==(const No &) const = default;
    };
    struct Always {
        QStringList rules;
        bool operator==(const Always &) const = default;
    };
    struct Chosen {
        QSet<int> kept; // the places of the choices that the user KEPT; all others are left out
        bool operator==(const Chosen &) const = default;
    };
    std::variant<None, No, Yes, Always, Chosen> answer;

    bool isNo() const { return std::holds_alternative<None>(answer) || std::holds_alternative<No>(answer); }
    bool operator==(const ApprovalAnswer &) const = default;
};

// What the user allowed for the rest of one session. Shared by all its tool calls.
class SessionRules {
public:
    explicit SessionRules(const QStringList &rules = {}) : rules_(rules) { }
    QStringList rules() const;
    void add(const QStringList &rules); // each that isn't there yet

private:
    mutable std::mutex mutex_;
    QStringList rules_;
};
