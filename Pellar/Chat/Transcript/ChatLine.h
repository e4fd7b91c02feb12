#pragma once

#include "Made/MadeThing.h"
#include "Sessions/Live/LiveItem.h"
#include "Shared/Summons.h"
#include "WorkTools/ThreadLink.h"

#include <variant>

// Gives views the kinds of items: LiveItem.Reply.
namespace LiveItemForViews {
Q_NAMESPACE
QML_FOREIGN_NAMESPACE(LiveItem)
QML_NAMED_ELEMENT(LiveItem)
}

// What an agent did in one turn: its thoughts, its tool calls, and what it said between them.
struct ChatActivity {
    Q_GADGET
    FIELD(bool, isRunning)
    FIELD(QDateTime, ended) // when the answer came that followed; invalid when none did
    Q_PROPERTY(QString title READ title)
    Q_PROPERTY(QString detail READ detail)
public:
    QList<LiveItem> steps{}; // never empty
    QMap<int, MadeFile> named{}; // the pictures, films and sounds that steps name without having made them

    QString title() const;
    QString detail() const;
    std::optional<double> seconds() const; // worked, without the time that it waited for the user

    Q_INVOKABLE bool has(int entry) const;
    static QString detail(const LiveItem &step);
    static QString symbol(const QString &tool);
    // The first line, with at most so many characters.
    static QString shortened(const QString &text, int most);
    bool operator==(const ChatActivity &) const = default;
};

namespace ThreadState {
Q_NAMESPACE
QML_ELEMENT

enum Value { Working, Done, Failed };
Q_ENUM_NS(Value)

}

// A thread that an agent started.
struct ChatThread {
    Q_GADGET
    FIELD(int, id) // of the tool step that started it
    FIELD(QString, title)
    FIELD(QStringList, people) // "@ada", "::cafe"
    FIELD(ThreadState::Value, state)
    FIELD(QString, outcome)
    OPTIONAL_FIELD(ThreadLink, link)
    Q_PROPERTY(QString detail READ detail)
    Q_PROPERTY(QVariant place READ place)
public:
    // Nothing when the entry is no step that starts a thread.
    static std::optional<ChatThread> of(const LiveItem &step);
    QString detail() const;
    QVariant place() const; // a Summon that opens it; undefined when it can't be opened
    bool operator==(const ChatThread &) const = default;
};

// One line of a transcript as it is shown. A view reads the one that it is, and undefined for the others.
struct ChatLine {
    Q_GADGET
    Q_PROPERTY(int id MEMBER id)
    Q_PROPERTY(QString speaker MEMBER speaker)
    Q_PROPERTY(QVariant entry READ entry)
    Q_PROPERTY(QVariant activity READ activity)
    Q_PROPERTY(QVariant thread READ thread)
    Q_PROPERTY(QVariant made READ made)
public:
    using Shown = std::variant<LiveItem, ChatActivity, ChatThread, ChatMade>;

    ChatLine() = default;
    ChatLine(Shown shown, QString speaker = {});

    int id = 0; // an entry's own; all others are below zero
    Shown shown;
    QString speaker; // the handle of the agent who begins to speak here, on the first line of its turn alone

    QVariant entry() const { return as<LiveItem>(); }
    QVariant activity() const { return as<ChatActivity>(); }
    QVariant thread() const { return as<ChatThread>(); }
    QVariant made() const { return as<ChatMade>(); }
    bool operator==(const ChatLine &) const = default;

private:
    template <class Type>
    QVariant as() const
    {
        const Type *line = std::get_if<Type>(&shown);
        return line ? QVariant::fromValue(*line) : QVariant();
    }
};
