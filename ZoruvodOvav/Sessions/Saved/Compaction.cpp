#include "Sessions/Saved/Compaction.h"

static constexpr qint64 exchange = 2; // the summary and the answer to it

std::optional<QString> Compaction::summaryIn(const TranscriptEntry &entry)
{
    if (entry.role != TranscriptEntry::Role::Model && entry.text.startsWith(summaryHeading))
        return entry.text.mid(QLatin1String(summaryHeading).size());
    return entry.role == TranscriptEntry::Role::Summary ? std::optional(entry.text) : std::nullopt;
}

std::optional<Compaction::Mark> Compaction::foldPoint(const QList<Mark> &marks, qint64 tokens, qint64 keep)
{
    std::optional<Mark> latest;
    for (const Mark &mark : marks) {
        if (mark.history < 1)
            continue;
        if (tokens - mark.tokens <= keep)
            return mark;
        latest = mark;
    }
    return latest;
}

QList<Compaction::Mark> Compaction::marks(const QList<Mark> &marks, const Mark &foldPoint, qint64 summary)
{
    QList<Mark> kept;
    for (const Mark &mark : marks)
        if (mark.history >= foldPoint.history)
            kept.append({.history = mark.history - foldPoint.history + exchange,
                .said = mark.said - foldPoint.said + exchange,
                .tokens = mark.tokens - foldPoint.tokens + summary});
    return kept;
}
