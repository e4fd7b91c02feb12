#include "Made/MadeText.h"

#include "Platform/Text.h"

#include <QLocale>

static QString timeOf(const QDateTime &at)
{
    return QLocale().toString(at.toLocalTime().time(), QLocale::ShortFormat);
}

static bool isSameDay(const QDateTime &at, const QDateTime &now)
{
    return at.toLocalTime().date() == now.toLocalTime().date();
}

QString MadeText::when(const QDateTime &at, const QDateTime &now)
{
    return isSameDay(at, now) ? timeOf(at) : Text::dateAndTime(at.toLocalTime());
}

static QString addressOf(const QVariant &site)
{
    return site.isValid() ? site.value<Site>().shortAddress() : QString();
}

QString MadeText::ofTile(const Artifact &artifact, const QVariant &site, const QDateTime &now)
{
    const QString address = addressOf(site);
    return artifact.kindTitle() + " · " +
        (!address.isEmpty()                    ? address
                : !artifact.progress.isEmpty() ? "In progress"
                                               : when(artifact.at, now));
}

QString MadeText::ofRow(const Artifact &artifact, const QVariant &site)
{
    return artifact.kindTitle() + Text::following(" · ", addressOf(site)) + Text::following(" · Part of ", artifact.partOf) +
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
    return lead + " · " + (isSameDay(made.at, now) ? timeOf(made.at) : QLocale().toString(made.at.toLocalTime(), "MMM d"));
}
