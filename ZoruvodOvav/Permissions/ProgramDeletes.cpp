#include "Permissions/ProgramDeletes.h"

#include "Formats/Git.h"
#include "Permissions/FileCommands.h"
#include "Platform/Failure.h"
#include "Platform/Programs/Programs.h"

#include <QDir>
#include <QHash>
#include <QRegularExpression>
#include <algorithm>

using namespace std::chrono_literals;

static QStringList filesIn(const QString &names, const QString &folder)
{
    QStringList files;
    for (const QString &name : names.split(QChar(0), Qt::SkipEmptyParts))
        files.append(QDir::cleanPath(QDir(folder).absoluteFilePath(name)));
    return files;
}

// The same search, but it only says what it finds.
static QStringList foundByFind(const QList<ShellWord> &words, const QString &folder)
{
    QStringList arguments;
    bool deletes = false;
    for (const ShellWord &word : words.mid(1)) {
        const bool isDelete = word.text == "-delete";
        if (word.isUnknown || (!isDelete && !word.isPattern && !FileCommands::mayHave("find", word)))
            return {};
        deletes |= isDelete;
        arguments.append(isDelete ? "-print0" : word.text);
    }
    if (!deletes)
        return {};
    const ProgramResult found =
        Programs::run({.program = "find", .arguments = arguments, .folder = folder}, {.time = 10s, .output = 10'000'000});
    return filesIn(QFile::decodeName(found.output), folder);
}

static bool hasOption(const QStringList &words, const QRegularExpression &option)
{
    return std::ranges::any_of(words, [&](const QString &word) { return word.contains(option); });
}

// Copies of a whole folder would be made for nothing.
static bool losesNothing(const QString &command, const QStringList &words)
{
    static const QHash<QString, QRegularExpression> losing{
        {"reset", QRegularExpression("^--[hkm]")},
        {"switch", QRegularExpression("^(-[a-z]*[fm]|--[dfm])")},
    };
    static const QHash<QString, QRegularExpression> sparing{
        {"clean", QRegularExpression("^(-[dfqxX]*n[dfnqxX]*|--dry-run)$")},
        {"rm", QRegularExpression("^(-[fqr]*n[fnqr]*|--dry-run|--cached)$")},
    };
    return (losing.contains(command) && !hasOption(words, losing[command])) ||
        (sparing.contains(command) && hasOption(words, sparing[command]));
}

static QStringList lostByGit(const QList<ShellWord> &words, QString folder)
{
    QStringList texts;
    for (const ShellWord &word : words.mid(1))
        texts.append(word.text);
    while (texts.size() > 1 && texts.first() == "-C") {
        folder = QDir(folder).absoluteFilePath(texts[1]);
        texts.remove(0, 2);
    }
    const QString command = texts.value(0);
    if (losesNothing(command, texts) && std::ranges::none_of(words, &ShellWord::isUnknown))
        return {};
    QStringList places{"--"};
    for (const QString &text : texts.mid(1))
        if (!text.startsWith('-'))
            places.append(text);
    if (command == "rm")
        return filesIn(Git::run(QStringList{"ls-files", "-z"} + places, folder), folder);
    if (command == "clean") {
        static const QRegularExpression ignoredToo("^-[a-z]*[xX]"), excluding("^(-[a-z]*e|--exclude)");
        if (hasOption(texts, excluding)) // what follows is no place
            places.clear();
        // What git ignores is mostly made anew by programs, so it comes last.
        const QString others = Git::run(QStringList{"ls-files", "-z", "--others", "--exclude-standard"} + places, folder);
        return filesIn(
            others + (hasOption(texts, ignoredToo) ? Git::run(QStringList{"ls-files", "-z", "--others"} + places, folder) : ""), folder);
    }
    if (QStringList{"checkout", "reset", "restore", "switch"}.contains(command)) {
        const QString top = Git::run({"rev-parse", "--show-toplevel"}, folder).trimmed();
        const QStringList changed = Git::last(top).isEmpty()
            ? QStringList{"ls-files", "-z"}
            : QStringList{"diff", "--name-only", "--no-renames", "--no-ext-diff", "--ignore-submodules", "-z", "HEAD"};
        return filesIn(Git::run(changed, top), top);
    }
    return {};
}

QStringList deletedByPrograms(const QList<ShellWord> &words, const QString &folder)
{
    const QString program = words.isEmpty() ? QString() : words.first().text;
    try {
        return program == "find" ? foundByFind(words, folder) : program == "git" ? lostByGit(words, folder) : QStringList();
    } catch (const Failure &) {
        return {}; // the command itself will find as little
    }
}
