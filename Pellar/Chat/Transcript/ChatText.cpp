#include "Chat/Transcript/ChatText.h"

#include "Markdown/Finding.h"
#include "Markdown/Markdown.h"
#include "Markdown/RichDraft.h"
#include "Platform/Text.h"

DrawnText ChatText::message(const QString &text, const QString &finding, int active, const Theme &theme) const
{
    return Finding{finding, active}.marked(DrawnText(RichDraft::rich(text), 15, theme));
}

DrawnText ChatText::thought(const QString &text, const Theme &theme) const
{
    return DrawnText(Markdown::inlined(text.trimmed()), 13, theme);
}

QString ChatText::ago(const QDateTime &at, const QDateTime &now)
{
    const std::chrono::seconds passed(at.secsTo(now));
    return passed < std::chrono::minutes(1) ? "Just now" : Text::relativeTime(-passed);
}

QString ChatText::age(const QDateTime &at, const QDateTime &now)
{
    const qint64 seconds = at.secsTo(now);
    if (seconds < 60)
        return "now";
    if (seconds < 3600)
        return QString::number(seconds / 60) + 'm';
    if (seconds < 86400)
        return QString::number(seconds / 3600) + 'h';
    return seconds < 7 * 86400 ? QString::number(seconds / 86400) + 'd' : Text::partsOfTime(at.toLocalTime(), "MMMd");
}

QString ChatText::moment(const QDateTime &at)
{
    return Text::dateAndTime(at.toLocalTime());
}
