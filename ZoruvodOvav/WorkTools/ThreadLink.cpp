#include "WorkTools/ThreadLink.h"

QString ThreadLink::words() const
{
    if (const auto *session = std::get_if<Session>(&place))
        return "session/" + session->id;
    if (const auto *chat = std::get_if<ProjectChat>(&place))
        return "project/" + chat->project + '/' + chat->chat;
    const auto &chat = std::get<TeamChat>(place);
    return "team/" + chat.team + '/' + chat.chat;
}

std::pair<QString, std::optional<ThreadLink>> ThreadLink::parse(const QString &summary)
{
    static const QString opening = " [thread:";
    const qsizetype at = summary.lastIndexOf(opening);
    if (at < 0 || !summary.endsWith(']'))
        return {summary, {}};
    const QString words = summary.left(at), place = summary.mid(at + opening.size()).chopped(1);
    const QString kind = place.section('/', 0, 0), name = place.section('/', 1, 1), chat = place.section('/', 2);
    if (kind == "session" && !name.isEmpty() && chat.isEmpty())
        return {words, ThreadLink{Session{name}}};
    if (kind == "project" && !name.isEmpty() && !chat.isEmpty())
        return {words, ThreadLink{ProjectChat{name, chat}}};
    if (kind == "team" && !name.isEmpty() && !chat.isEmpty())
        return {words, ThreadLink{TeamChat{name, chat}}};
    return {summary, {}};
}
