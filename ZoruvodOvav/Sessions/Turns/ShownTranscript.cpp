#include "Sessions/Turns/ShownTranscript.h"

#include "Sessions/Saved/Compaction.h"
#include "Sessions/Turns/HarnessWords.h"

// The entry that a tool step is shown with: the last one before it that the model said in that turn.
static std::optional<qsizetype> placeOf(const ToolStep &step, const QList<TranscriptEntry> &entries)
{
    qsizetype at = step.turn;
    if (at < 0 || at >= entries.size())
        return {};
    const auto isModel = [&](qsizetype entry) { return entries[entry].role == TranscriptEntry::Role::Model; };
    while (at + 1 < entries.size() && isModel(at + 1) && (!step.after || at < step.turn + *step.after + 1))
        ++at;
    return isModel(at) ? std::optional(at) : std::nullopt;
}

QList<TranscriptEntry> shownTranscript(
    const QList<TranscriptEntry> &entries, const QList<std::optional<QDateTime>> &times, const QList<ToolStep> &steps)
{
    QHash<qsizetype, QList<ToolStep>> stepsAt;
    for (const ToolStep &step : steps)
        if (const std::optional<qsizetype> place = placeOf(step, entries))
            stepsAt[*place].append(step);

    QList<TranscriptEntry> shown;
    bool isHarness = false; // who asked last, which nobody needs to see
    for (qsizetype at = 0; at < entries.size(); ++at) {
        TranscriptEntry entry = entries[at];
        if (entry.role != TranscriptEntry::Role::Model)
            isHarness = entry.role == TranscriptEntry::Role::User && HarnessWords::isOwn(entry.text);
        if (isHarness || (entry.role == TranscriptEntry::Role::Model && entry.text == Compaction::summaryReply))
            continue;
        entry.at = times.value(at);
        if (const std::optional<QString> summary = Compaction::summaryIn(entry)) {
            entry.role = TranscriptEntry::Role::Summary;
            entry.text = summary->section(Compaction::skillsHeading, 0, 0).trimmed();
            entry.tools = stepsAt.value(at + 1); // they stand at the answer to it
        } else {
            entry.tools = stepsAt.value(at);
            if (entry.role == TranscriptEntry::Role::User)
                entry.text = HarnessWords::typed(entry.text);
        }
        shown.append(entry);
    }
    return shown;
}
