#include "Tools/ToolInput.h"

#include "Platform/Failure.h"
#include "Platform/Json.h"

ToolInput::ToolInput(const QString &json) : json_(json)
{
    std::optional<Json> read = JsonText::read(json.toUtf8());
    isJson_ = read.has_value();
    fields_ = std::make_shared<const Json>(read && read->is_object() ? std::move(*read) : Json::object());
}

const ToolInput &ToolInput::checked() const
{
    if (!isJson_)
        throw Failure("The input isn't JSON.");
    return *this;
}

QString ToolInput::text(const Json &object, const char *name)
{
    return JsonObject::text(object, name).value_or("").trimmed();
}

QStringList ToolInput::texts(const char *name) const
{
    QStringList texts = JsonObject::texts(fields(), name).value_or(QStringList());
    for (QString &text : texts)
        text = text.trimmed();
    texts.removeAll("");
    return texts;
}

QStringList ToolInput::written(std::initializer_list<const char *> names) const
{
    QStringList texts;
    for (const char *name : names)
        if (const std::optional<QString> text = JsonObject::text(fields(), name))
            texts.append(*text);
    return texts;
}
