#include "Made/MadeText.h"

#include "Formats/PathPattern.h"
#include "Platform/Text.h"

static QString timeOf(const QDateTime &at)
{
    return Text::partsOfTime(at.toLocalTime(), "jmm");
}

static bool isSameDay(const QDateTime &at, const QDateTime &now)
{
    return at.toLocalTime().date() == now.toLocalTime().date();
}

QString MadeText::when(const QDateTime &at, const QDateTime &now)
{
    return isSameDay(at, now) ? timeOf(at) : Text::dateAndTime(at.toLocalTime());
}

// Where it is served, or that this failed: the thing's page says why.
static QString stateOf(const QVariant &site)
{
    const Site known = site.value<Site>();
    return !known.isRunning() && !known.isStarting && !known.trouble.isEmpty() ? "Failed" : known.place();
}

QString MadeText::ofTile(const Artifact &artifact, const QVariant &site, const QDateTime &now)
{
    const QString state = stateOf(site);
    return artifact.kindTitle() + " · " +
        (!state.isEmpty()                      ? state
                : !artifact.progress.isEmpty() ? "In progress"
                                               : when(artifact.at, now));
}

QString MadeText::ofRow(const Artifact &artifact, const QVariant &site)
{
    return artifact.kindTitle() + Text::following(" · ", stateOf(site)) + Text::following(" · Part of ", artifact.partOf) +
        Text::following(" · ", artifact.project);
}

QString MadeText::kindOf(const MadeFile &file)
{
    static const char *const names[]{"Picture", "Video", "Sound", "Document"};
    return names[file.kind];
}

QString MadeText::ofFile(const MadeByStep &made, const QDateTime &now)
{
    const QString lead = made.speaker.isEmpty() ? kindOf(made.file) : '@' + made.speaker;
    if (!made.at.isValid())
        return kindOf(made.file);
    return lead + " · " + (isSameDay(made.at, now) ? timeOf(made.at) : Text::partsOfTime(made.at.toLocalTime(), "MMMd"));
}

QVariantList MadeText::facts(const Artifact &artifact, const QVariant &site, bool isInChat)
{
    QVariantList facts;
    const auto add = [&](const char *name, const QString &words) {
        if (!words.isEmpty())
            facts.append(QVariant(QStringList{name, words}));
    };
    add("Made", Text::partsOfTime(artifact.at.toLocalTime(), "yMMMMdjmm"));
    if (artifact.creation)
        add("Progress", artifact.progress.isEmpty() ? "Finished" : artifact.progress);
    add("Project", artifact.project);
    add("Part of", artifact.partOf);
    if (site.isValid()) {
        const std::optional<Service> service = site.value<Site>().service;
        add("Running", !service ? "Not running" : service->onNetwork ? service->address + " · on the network" : Sites::address(*service));
    }
    if (!artifact.file.isEmpty())
        add("File", artifact.fileName());
    if (artifact.creation || artifact.file.endsWith('/' + artifact.fileName())) // where earlier versions are kept is nobody's business
        add("Folder", PathPattern::abbreviated(artifact.folder()));
    if (artifact.session.isEmpty() && !isInChat)
        add("Chat", "The chat that made it isn't kept");
    return facts;
}
