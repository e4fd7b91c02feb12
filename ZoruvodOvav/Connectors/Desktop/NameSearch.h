#pragma once

#include <QStringList>

// Finds files and folders by their names, in a folder and all below it. What is hidden isn't looked at, and no link is followed.
class NameSearch {
public:
    // Letter case and accents don't count.
    explicit NameSearch(const QStringList &words);

    // The whole paths of those whose names hold every word. Ends with `Cancelled` when the work is stopped; fails after a minute.
    QStringList paths(const QString &folder) const;
    // Whether a name holds one of the words, by its place.
    bool holds(const QString &name, qsizetype word) const;

private:
    struct Word {
        QString folded;
        QByteArray plain; // the same when all of it is ASCII, else empty
    };
    bool matches(const char *name) const;

    QList<Word> words_;
};
