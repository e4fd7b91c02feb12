#include "Creations/Kinds/DeepDive/DiveOthers.h"

#include "Creations/FinishStage.h"
#include "Platform/Trouble.h"

// Of an agent, "ada/gpt-6"; nothing for people and for what the harness keeps of their work.
static QString handleIn(const QString &author)
{
    return author.contains('/') ? author.section('/', 0, 0) : QString();
}

static QMap<QString, QString> lastAuthors(const QString &since, const QString &folder)
{
    QMap<QString, QString> authors;
    for (const QString &name : Git::changedFiles(folder))
        authors[name.toLower()] = "";
    QString log, author;
    troubleWith([&] {
        log = Git::run(
            {"-c", "core.quotePath=false", "log", "--no-renames", "--name-only", "--format=%x01%an", since + "..HEAD", "--"}, folder);
    });
    for (const QString &line : log.split('\n', Qt::SkipEmptyParts)) {
        if (line.startsWith('\x01'))
            author = line.mid(1);
        else if (const QString name = line.toLower(); !authors.contains(name)) // the newest comes first
            authors[name] = author;
    }
    return authors;
}

DiveOthers::DiveOthers(const KnowledgeBundle &bundle, const DeepDive::Inventory &before, const Creation &creation)
{
    for (const Git::Snapshot &snapshot : Creations::history(creation, 10'000))
        divers_.insert(handleIn(snapshot.author));
    if (const QString *worker = Creations::worker.get())
        divers_.insert(handleIn(*worker));
    divers_.remove("");
    if (!divers_.isEmpty() && !before.snapshot.isEmpty())
        lastAuthors_ = lastAuthors(before.snapshot, bundle.folder);
}

bool DiveOthers::changed(const QString &name) const
{
    const auto author = lastAuthors_.constFind(name.toLower());
    return author != lastAuthors_.cend() && include(*author);
}

bool DiveOthers::include(const QString &author) const
{
    return !divers_.isEmpty() && !divers_.contains(handleIn(author));
}
