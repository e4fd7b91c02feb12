#include "Shared/Chats/InboxCard.h"

#include "Formats/Dates.h"
#include "Platform/Json.h"
#include "Records/RoutineChats.h"

static constexpr std::pair<const char *, QString InboxCard::*> needed[]{{"partner", &InboxCard::partner}, {"chat", &InboxCard::chat},
    {"caller", &InboxCard::caller}, {"tool", &InboxCard::tool}, {"question", &InboxCard::question}, {"subject", &InboxCard::subject},
    {"why", &InboxCard::why}, {"request", &InboxCard::request}};
static constexpr std::pair<const char *, std::optional<QString> InboxCard::*> decision[]{
    {"answer", &InboxCard::answer}, {"by", &InboxCard::by}, {"note", &InboxCard::note}};

bool InboxCard::isRoutines() const
{
    return chat.startsWith(RoutineChats::mark);
}

Json InboxCard::json() const
{
    Json json{
        {"id", id.toString(QUuid::WithoutBraces).toUpper()},
        {"asked", Dates::written(asked)},
        {"place", place.json()},
    };
    for (const auto &[name, text] : needed)
        json[name] = this->*text;
    for (const auto &[name, text] : decision)
        if (this->*text)
            json[name] = *(this->*text);
    if (answered)
        json["answered"] = Dates::written(*answered);
    return json;
}

std::optional<InboxCard> InboxCard::read(const Json &json)
{
    const auto time = [&](const char *name) { return Dates::read(JsonObject::text(json, name).value_or("")); };
    const Json *where = JsonObject::member(json, "place");
    const std::optional<InboxPlace> place = where ? InboxPlace::read(*where) : std::nullopt;
    const std::optional<QDateTime> asked = time("asked");
    InboxCard card{.id = QUuid(JsonObject::text(json, "id").value_or("")), .answered = time("answered")};
    if (card.id.isNull() || !asked || !place || (JsonObject::member(json, "answered") && !card.answered))
        return {};
    card.asked = *asked;
    card.place = *place;
    for (const auto &[name, text] : needed) {
        const std::optional<QString> found = JsonObject::text(json, name);
        if (!found)
            return {};
        card.*text = *found;
    }
    for (const auto &[name, text] : decision) {
        card.*text = JsonObject::text(json, name);
        if (JsonObject::member(json, name) && !(card.*text))
            return {};
    }
    return card;
}
