/*
 * Builds the text that tells a session about a memory folder, and decides which paths count as
 * lying in one. Both forms of section choose their wording and pass it to sectionOf, which makes
 * the folder, reads the index and the log and lists the remaining files through files. holds and
 * allowRules work on paths alone and resolve them against the home folder first. No contents are
 * kept between calls, so the text shows the folder as it is at that moment.
 */
#include "Records/Memory.h"

#include "Formats/PathPattern.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Text.h"

#include <QDir>
#include <QDirIterator>
#include <QRegularExpression>
#include <QStringDecoder>

// Reads no more than the beginning: a note may be long.
static QString firstLineOf(const QString &path)
{
    // "## Plan" is listed as "Plan".
    static const QRegularExpression marks("^#+");
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    // Blank lines are passed over. The first other line decides, even when nothing is left of it
    // without its marks: a line "##" gives an empty text.
    while (!file.atEnd()) {
        QStringDecoder decoder(QStringDecoder::Utf8);
        const QString line = QString(decoder(file.readLine(4096))).trimmed();
        // What isn't UTF-8, such as an image, gives no beginning; sectionOf then lists it by its
        // name alone.
        if (decoder.hasError())
            return {};
        if (!line.isEmpty())
            return Text::first(QString(line).remove(marks).trimmed(), 100);
    }
    return {};
}

// Names are relative to the folder, so the index and the log are left out at its top level only:
// "old/MEMORY.md" is listed as an ordinary file.
QList<Memory::File> Memory::files(const QString &folder)
{
    QStringList names;
    QDirIterator found(folder, QDir::Files | QDir::NoSymLinks, QDirIterator::Subdirectories);
    while (found.hasNext())
        if (const QString name = QDir(folder).relativeFilePath(found.next()); name != indexName && name != logName)
            names.append(name);
    // Sorting comes before the cut because the iterator promises no order; otherwise the 50 that
    // are kept could differ from one session to the next. Only those 50 are opened.
    names.sort();
    QList<File> files;
    for (const QString &name : names.mid(0, 50))
        files.append({.name = name, .firstLine = firstLineOf(folder + '/' + name)});
    return files;
}

// True for what lies below a memory folder, not for the folder itself, which leaves a single name
// at the end.
bool Memory::holds(const QString &path, const QString &root)
{
    // The slash at the end keeps a root "/data" from matching "/data2/memory/a.md".
    const QString place = PathPattern::resolved(path, QDir::homePath()), inside = PathPattern::resolved(root, QDir::homePath()) + '/';
    if (!place.startsWith(inside))
        return false;
    // Each kind takes two names off the front, itself and the one after it:
    // "workspaces/w/agents/rex/memory/a.md" becomes "agents/rex/memory/a.md", then "memory/a.md".
    // Workspaces must come first in the list, since agents and projects lie inside them.
    QStringList names = place.mid(inside.size()).split('/');
    for (const char *kind : {"workspaces", "agents", "projects"})
        if (names.size() > 2 && names.first() == kind)
            names = names.mid(2);
    return names.size() >= 2 && names.first() == "memory";
}

static QString sectionOf(const QString &title, const QString &folder, const QString &intro, const QString &what)
{
    try {
        Files::makeFolder(folder);
    } catch (const Failure &) {
        // The session goes on without a memory.
    }
    // A missing index and an empty one give the same text, "(Empty: nothing saved yet.)".
    const QString whole = Files::textIfReadable(folder + '/' + Memory::indexName).value_or("").trimmed();
    const QString index = Text::shortened(whole, 10'000, "\n\n[The rest of MEMORY.md is left out: it's too long. Make it shorter.]");
    QString text = "# " + title + "\n\n" + intro +
        " Its MEMORY.md is below, as it was when this session started; its other files are listed after it, to read with read_file when "
        "they're relevant.\n\n" +
        what +
        " Use edit_file or write_file; that folder needs no approval until this session has read outside content (from the web, an email "
        "or another "
        "service). Keep MEMORY.md short and current: change or remove what's out of "
        "date instead of adding to it, and put longer notes in their own files, listed in MEMORY.md. Don't save what's only about this "
        "moment, or passwords, keys or other secrets. When the user asks you to remember or forget something, do it.\n\n## MEMORY.md\n\n" +
        (index.isEmpty() ? "(Empty: nothing saved yet.)" : index);

    static const QRegularExpression lineEnd("[\\r\\n]+");
    QStringList log = Files::textIfReadable(folder + '/' + Memory::logName).value_or("").split(lineEnd);
    // Blank lines go before the count, so they don't use up the 30. This also empties the list for
    // a missing log, whose split text still has one empty item, and so its heading is left out.
    log.removeIf([](const QString &line) { return line.trimmed().isEmpty(); });
    const int most = 30;
    // The end of the log counts as its latest part: of 45 lines the first 15 are skipped and the
    // heading says so, while 12 lines are shown whole without that remark.
    if (!log.isEmpty())
        text += "\n\n## LOG.md" + (log.size() > most ? QString(" (its latest %1 lines)").arg(most) : QString()) + "\n\n" +
            log.mid(std::max<qsizetype>(0, log.size() - most)).join('\n');

    QStringList others;
    for (const Memory::File &file : Memory::files(folder))
        others.append("- " + file.name + (file.firstLine.isEmpty() ? QString() : ": " + file.firstLine));
    if (!others.isEmpty())
        text += "\n\n## Other files\n\n" + others.join('\n');
    return text;
}

// The default agent's memory belongs to the plain sessions together, so the text must not call it
// the agent's own.
QString Memory::section(const Agent &agent, const QString &folder)
{
    const QString whose = agent.isDefault() ? "the user's plain sessions (yours among them) share" : "you have";
    return sectionOf("Memory", folder,
        "A memory that lasts between sessions: " + whose + " the folder " + PathPattern::abbreviated(folder) + ".",
        "Save what will help in later sessions, as you learn it: facts about the user and their work, decisions and why, preferences, and "
        "what's done and what's next.");
}

QString Memory::section(const Project &project)
{
    const QString folder = project.memoryFolder();
    return sectionOf("Project memory", folder,
        "The project's memory, shared by everyone working on it (agents and the user's own sessions): the folder " +
            PathPattern::abbreviated(folder) + ".",
        "Save here what everyone on the project should know, as it happens: decisions and why, the project's status, who's doing what, "
        "open questions, and where things are. Keep what's only yours in your own memory.");
}

QStringList Memory::allowRules(const QString &folder)
{
    const QString path = PathPattern::resolved(folder, QDir::homePath());
    return {"Read(" + path + "/**)", "Edit(" + path + "/**)"};
}
