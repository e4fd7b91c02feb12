#pragma once

#include "Providers/Media/MediaFailure.h"

#include <QList>
#include <QMap>
#include <optional>

// A model that makes speech or music.
struct SoundModel {
    QString provider{};
    QString id{};
    QString name{};
    QString use{}; // what it is good for, in one line for agents
    bool operator==(const SoundModel &) const = default;
};

struct SpeechRequest {
    struct Line {
        QString text{};
        QString speaker{}; // empty when there is only one
        QString style{}; // how it is said
        bool operator==(const Line &) const = default;
    };

    SoundModel model{};
    QList<Line> lines{};
    QString voice{}; // of the only speaker
    QMap<QString, QString> voices{}; // by the speakers' names

    // By which speech is priced before it is made.
    qsizetype words() const;
    // What is heard of a text: its words without the tags in angle brackets that say how they are spoken.
    static QString spoken(const QString &text);
    bool operator==(const SpeechRequest &) const = default;
};

struct MusicRequest {
    SoundModel model{};
    QString prompt{};
    bool operator==(const MusicRequest &) const = default;
};

struct SoundResult {
    QByteArray data{};
    QString type{}; // "wav" or "mp3"
    std::optional<double> cost{}; // dollars, when it is known
    QString text{}; // what the model wrote along with it
    bool operator==(const SoundResult &) const = default;
};

using SoundFailure = MediaFailure;
