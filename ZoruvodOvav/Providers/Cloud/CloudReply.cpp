/*
 * Brings the members of a JSON object to one spelling and reads single values without converting
 * between kinds, so that text like "5" isn't taken for a number.
 */
#include "Providers/Cloud/CloudReply.h"

#include "Platform/Json.h"

// "percent_used" is "percentUsed".
static std::string memberName(const std::string &key)
{
    const QStringList words = QString::fromStdString(key).split('_');
    // A name without an underscore, or with one at either end, stays as it is: "accountId" and
    // "_id" do, while "ACCOUNT_ID" becomes "accountId".
    if (words.size() == 1 || words.first().isEmpty() || words.last().isEmpty())
        return key;
    QString name = words.first().toLower();
    for (const QString &word : words.mid(1))
        name += word.left(1).toUpper() + word.mid(1).toLower();
    return name.toStdString();
}

CloudReply::CloudReply(const Json &object) : members_(Json::object())
{
    if (!object.is_object())
        return;
    for (const auto &[key, value] : object.items())
        members_[memberName(key)] = value;
}

static Json parsed(const QByteArray &text)
{
    std::optional<Json> value = JsonText::read(text);
    return value ? std::move(*value) : throw CloudFailure(CloudFailure::InvalidResponse);
}

CloudReply::CloudReply(const QByteArray &text) : CloudReply(parsed(text)) { }

QString CloudReply::read(const Json &value, QString *)
{
    return value.is_string() ? value.get<QString>() : throw CloudFailure(CloudFailure::InvalidResponse);
}

qint64 CloudReply::read(const Json &value, qint64 *)
{
    // `JsonObject::integer` looks up a member of an object, so the value is wrapped in one for the
    // question.
    const std::optional<qint64> number = JsonObject::integer(Json{{"value", value}}, "value");
    return number ? *number : throw CloudFailure(CloudFailure::InvalidResponse);
}

bool CloudReply::read(const Json &value, bool *)
{
    return value.is_boolean() ? value.get<bool>() : throw CloudFailure(CloudFailure::InvalidResponse);
}
