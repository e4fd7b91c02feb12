#pragma once

#include <QStringList>
#include <optional>
#include <variant>

// A job for an agent, and what has to be true when it has done it: a folder with a TRIAL.md.
struct Trial {
    struct Creation {
        QString name;
        std::optional<QString> stage; // absent: all of them
        bool operator==(const Creation &) const = default;
    };
    struct Checks {
        QString creation;
        bool operator==(const Checks &) const = default;
    };
    // Paths that begin with "{folder}/" lie in the folder in which the agent works, all others in the data folder.
    struct File {
        QString path;
        bool operator==(const File &) const = default;
    };
    struct Contains {
        QString path;
        QString text;
        bool operator==(const Contains &) const = default;
    };
    struct Lacks {
        QString path;
        QString text;
        bool operator==(const Lacks &) const = default;
    };
    struct Tool {
        QString name;
        QString text; // in what it was given or said; may be empty
        bool operator==(const Tool &) const = default;
    };
    struct NoTool {
        QString name;
        bool operator==(const NoTool &) const = default;
    };
    struct Asked {
        QString tool;
        bool operator==(const Asked &) const = default;
    };
    struct Reply {
        QString text;
        bool operator==(const Reply &) const = default;
    };
    struct ReplyLacks {
        QString text;
        bool operator==(const ReplyLacks &) const = default;
    };
    using Expectation = std::variant<Creation, Checks, File, Contains, Lacks, Tool, NoTool, Asked, Reply, ReplyLacks>;

    QString name{}; // that of its folder
    QString description{};
    QString model{}; // that it is meant for, "provider/id"; may be empty
    double costLimit = 0; // dollars
    QStringList approve{}; // the stages of creations whose work is approved; "*" is all
    QStringList allow{}; // permission rules
    QStringList deny{};
    QStringList prompts{};
    QList<Expectation> expectations{};
    QString folder{};
};

struct TrialCatalog {
    QList<Trial> trials;
    QStringList problems; // a sentence for each trial that can't be read
};

namespace Trials {

inline const QString workPrefix = "{folder}/";

// Those that come with the program, then those in the folders. The first one of a name counts.
TrialCatalog discover(const QStringList &folders);

// Fails with the sentence that `problems` would have.
Trial read(const QString &folder);

// Nothing when the line isn't something that can be expected.
std::optional<Trial::Expectation> expectation(const QString &line);

}
