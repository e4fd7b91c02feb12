#pragma once

#include <QStringList>
#include <optional>
#include <unordered_set>

// What a command line of an agent makes is that agent's work, and is signed as such. Made right before the line runs.
class CommandFiles {
public:
    // For a line that reaches nothing but these places.
    static CommandFiles named(const QStringList &places);
    // For one that may make files anywhere: looks through the folders, as far as they aren't too large.
    static CommandFiles in(const QStringList &folders);

    // Once the line has run. A file that the user adds to the folders meanwhile can't be told from what the line makes.
    void sign() const;

private:
    void look(const std::string &folder);

    const qint64 begun_ = now();
    static qint64 now();

    struct Own {
        QString path;
        std::optional<quint64> inode; // which a document has to keep
    };
    QList<Own> own_; // signed before
    QStringList missing_; // of the places that are named
    std::vector<std::string> folders_; // that were looked through
    std::unordered_set<std::string> there_; // in them
};
