#include "Chat/Composer/ChatDraft.h"

#include "Formats/Dates.h"
#include "Platform/Json.h"

ChatDraft::ChatDraft(QObject *parent) : QObject(parent)
{
    connect(this, &ChatDraft::textChanged, this, &ChatDraft::changed);
    connect(&attached_, &AttachedFiles::filesChanged, this, &ChatDraft::changed);
}

void ChatDraft::setText(const QString &text)
{
    if (text_ == text)
        return;
    text_ = text;
    emit textChanged();
}

void ChatDraft::clear()
{
    setText({});
    attached_.clear();
}

void ChatDraft::giveBack(const ChatMessage &message)
{
    emit due();
    QStringList texts{message.text, text_};
    texts.removeAll("");
    setText(texts.join("\n\n"));
    attached_.giveBack(message.files);
}

void ChatDraft::hold(const ChatMessage &message)
{
    held_.append(message);
    emit changed();
}

void ChatDraft::settle(const ChatMessage &message, bool isAnswered)
{
    if (!held_.removeOne(message))
        return;
    if (!isAnswered)
        giveBack(message);
    emit changed();
}

static Json written(const ChatMessage &message)
{
    Json json{{"text", message.text}};
    if (!message.files.isEmpty())
        json["files"] = message.files;
    if (message.at.isValid())
        json["at"] = Dates::written(message.at);
    return json;
}

static ChatMessage messageIn(const Json &json)
{
    return {.text = JsonObject::text(json, "text").value_or(""),
        .files = JsonObject::texts(json, "files").value_or(QStringList()),
        .at = Dates::read(JsonObject::text(json, "at").value_or("")).value_or(QDateTime())};
}

Json ChatDraft::json() const
{
    Json json = Json::object();
    if (!text_.isEmpty() || !attached_.files().isEmpty())
        json["begun"] = written({.text = text_, .files = attached_.files()});
    for (const ChatMessage &message : left_ + held_)
        json["sent"].push_back(written(message));
    return json;
}

void ChatDraft::read(const Json &json)
{
    giveBack(messageIn(JsonObject::object(json, "begun")));
    for (const Json &message : JsonObject::list(json, "sent"))
        left_.append(messageIn(message));
}

void ChatDraft::settleLeft(const std::function<bool(const ChatMessage &)> &isAnswered)
{
    const QList<ChatMessage> left = std::exchange(left_, {});
    for (auto message = left.rbegin(); message != left.rend(); ++message)
        if (!isAnswered(*message))
            giveBack(*message);
    if (!left.isEmpty())
        emit changed();
}

bool ChatDraft::forgetLeft(const QString &words, const QDateTime &when)
{
    if (!left_.removeIf([&](const ChatMessage &message) { return message.isSaid(words, when); }))
        return false;
    emit changed();
    return true;
}
