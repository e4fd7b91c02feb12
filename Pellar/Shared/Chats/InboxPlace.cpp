#include "Shared/Chats/InboxPlace.h"

#include "Platform/Json.h"

QString InboxPlace::chatID() const
{
    static const QMap<Kind, QString> beginnings{{Kind::AgentMain, "main"}, {Kind::TeamMain, "team"}, {Kind::TeamChat, "team"},
        {Kind::ProjectMain, "project"}, {Kind::ProjectChat, "project"}, {Kind::Session, "session"}};
    if (kind == Kind::Nowhere)
        return {};
    return beginnings[kind] + '/' + whose + (chat.isEmpty() ? QString() : '/' + chat);
}

static qsizetype textsOf(InboxPlace::Kind kind)
{
    using Kind = InboxPlace::Kind;
    return kind == Kind::Nowhere ? 0 : kind == Kind::TeamChat || kind == Kind::ProjectChat ? 2 : 1;
}

Json InboxPlace::json() const
{
    Json texts = Json::object();
    if (textsOf(kind) > 0)
        texts["_0"] = whose;
    if (textsOf(kind) > 1)
        texts["_1"] = chat;
    return {{nameOf(kind).toStdString(), texts}};
}

std::optional<InboxPlace> InboxPlace::read(const Json &json)
{
    std::optional<InboxPlace> place;
    for (const Kind kind : allValues<Kind>()) {
        const Json *texts = JsonObject::member(json, namesOf<Kind>[size_t(kind)]);
        if (!texts)
            continue;
        const std::optional<QString> whose = JsonObject::text(*texts, "_0"), chat = JsonObject::text(*texts, "_1");
        if (place || !texts->is_object() || (textsOf(kind) > 0 && !whose) || (textsOf(kind) > 1 && !chat))
            return {};
        place = InboxPlace{.kind = kind, .whose = whose.value_or(""), .chat = chat.value_or("")};
    }
    return place;
}
