#pragma once

#include "Chat/Transcript/ChatReading.h"
#include "Formats/TurningSigns.h"
#include "Markdown/DrawnText.h"
#include "Markdown/Markdown.h"

#include <QDateTime>
#include <QQmlEngine>

// The texts of a transcript, ready to be drawn.
class ChatText : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    Q_INVOKABLE static QString beginning(const QString &message) { return ChatReading::beginning(message); }
    // What the user wrote. `finding` is looked for in it; `active` is the hit that the search has come to, or below zero.
    Q_INVOKABLE DrawnText message(const QString &text, const QString &finding, int active, const Theme &theme) const;
    // What an agent thought. Only marks within a line are read; everything else stands as it was written.
    Q_INVOKABLE DrawnText thought(const QString &text, const Theme &theme) const;
    // What a tool was given or would do, as it is.
    Q_INVOKABLE DrawnText plain(const QString &text) const { return DrawnText(TurningSigns::named(text)); }
    // A reply as it is read out.
    Q_INVOKABLE static QString spoken(const QString &text) { return Markdown::spoken(text); }
    // "Just now", "5 minutes ago"
    Q_INVOKABLE static QString ago(const QDateTime &at, const QDateTime &now);
    // "now", "5m", "3h", "6d", and after a week "Mar 4"
    Q_INVOKABLE static QString age(const QDateTime &at, const QDateTime &now);
    // "Dec 31, 2026, 2:30 PM"
    Q_INVOKABLE static QString moment(const QDateTime &at);
};
