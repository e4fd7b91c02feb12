#include "Chat/Transcript/ChatTurns.h"

#include <algorithm>

QList<qsizetype> ChatTurns::starts(const QList<ChatEntry> &entries, qsizetype from)
{
    QList<qsizetype> starts;
    for (qsizetype at = from; at < entries.size(); ++at) {
        const QString &speaker = entries[at].speaker;
        const bool isSpeakerNew = !speaker.isEmpty() && at > 0 && entries[at - 1].speaker != speaker;
        if (at == from || entries[at].kind == EntryKind::Prompt || isSpeakerNew)
            starts.append(at);
    }
    return starts;
}

static bool isStep(const ChatEntry &entry)
{
    return entry.kind == EntryKind::Thinking || entry.kind == EntryKind::Tool;
}

static QList<ChatLine> withSpeaker(QList<ChatLine> lines, const ChatEntry &first)
{
    if (!lines.isEmpty() && first.kind != EntryKind::Prompt)
        lines.first().speaker = first.speaker;
    return lines;
}

QList<ChatLine> ChatTurns::lines(const QList<ChatEntry> &turn, bool isRunning)
{
    QList<ChatLine> before, threads, after;
    if (std::ranges::find(turn, EntryKind::Tool, &ChatEntry::kind) == turn.end()) {
        for (const ChatEntry &entry : turn)
            before.append(ChatLine(entry));
        return turn.isEmpty() ? before : withSpeaker(before, turn.first());
    }

    const auto answer = std::find_if(turn.rbegin(), turn.rend(), isStep).base();
    ChatActivity activity;
    for (auto entry = turn.begin(); entry != answer; ++entry) {
        if (isStep(*entry) || entry->kind == EntryKind::Reply)
            activity.steps.append(*entry);
        else
            (activity.steps.isEmpty() ? before : after).append(ChatLine(*entry));
        if (const std::optional<ChatThread> thread = ChatThread::of(*entry))
            threads.append(ChatLine(*thread));
    }
    for (auto entry = answer; entry != turn.end(); ++entry) {
        after.append(ChatLine(*entry));
        if (!activity.ended.isValid())
            activity.ended = entry->at;
    }
    activity.isRunning =
        isRunning && std::none_of(answer, turn.end(), [](const ChatEntry &entry) { return entry.kind == EntryKind::Reply; });
    if (activity.isRunning && turn.last().kind == EntryKind::Thinking)
        activity.steps.removeLast(); // the working box tells it
    return withSpeaker(before + QList{ChatLine(activity)} + threads + after, turn.first());
}
