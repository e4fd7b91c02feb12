#pragma once

#include "Platform/Record.h"
#include "Records/Skill.h"

// What can follow a "/" at the start of a message.
struct SlashItem {
    Q_GADGET
public:
    enum Kind { Command, Skill };
    Q_ENUM(Kind)
    FIELD(QString, name)
    FIELD(QString, detail)
    FIELD(QString, hint) // what to type after the name; may be empty
    FIELD(Kind, kind)
    Q_PROPERTY(QString example READ example)
    Q_PROPERTY(QString symbol READ symbol)
public:
    QString symbol() const { return kind == Skill ? "text.book.closed" : "arrow.triangle.branch"; }
    QString example() const; // "/breakout <what the thread is for>"
    bool operator==(const SlashItem &) const = default;
};

namespace SlashMenu {

QList<SlashItem> all(QList<Skill> skills, bool canBreakOut);

// What fits the text that was typed so far, the best first. Nothing when the text asks for no menu.
std::optional<QList<SlashItem>> offered(const QString &text, const QList<SlashItem> &items);

// The skill that a message names, and the rest of the message.
struct Named {
    QString name;
    QString rest;
    bool operator==(const Named &) const = default;
};
std::optional<Named> skill(const QString &message, const QStringList &names);

}
