#pragma once

#include <QMap>
#include <QStringList>
#include <nlohmann/json.hpp>
#include <optional>

// JSON whose objects keep the order of their members: tool schemas and what vendors want back depend on it.
using Json = nlohmann::ordered_json;

template <>
struct nlohmann::adl_serializer<QString> {
    static void to_json(Json &json, const QString &text) { json = text.toStdString(); }
    static void from_json(const Json &json, QString &text) { text = QString::fromStdString(json.get_ref<const std::string &>()); }
};

namespace JsonText {

enum class Slashes { Plain, Escaped };

// The form of files: sorted keys, two spaces of indentation, " : " between key and value, no line end after the last bracket.
QByteArray pretty(const Json &value, Slashes slashes = Slashes::Plain);

// One line without spaces, sorted keys.
QByteArray compact(const Json &value, Slashes slashes = Slashes::Plain);

// One line without spaces, members in the order in which they stand.
QByteArray ordered(const Json &value);

// Nothing when the text isn't JSON, or nested deeper than anything that a person or a program means.
std::optional<Json> read(const QByteArray &text);

}

// Members of an object, read forgivingly: nothing when `object` is no object, or the member is missing or of another kind.
namespace JsonObject {

const Json *member(const Json &object, const char *name);
std::optional<QString> text(const Json &object, const char *name);
std::optional<double> number(const Json &object, const char *name);
std::optional<qint64> integer(const Json &object, const char *name);
std::optional<bool> boolean(const Json &object, const char *name);
// The member when it is a list or an object, else an empty one.
const Json &list(const Json &object, const char *name);
const Json &object(const Json &object, const char *name);
const Json &list(const Json &&, const char *) = delete; // it would be gone at once
const Json &object(const Json &&, const char *) = delete;
// The texts of a list of texts; nothing when it holds anything else.
std::optional<QStringList> texts(const Json &object, const char *name);

// An object whose members are all texts, as a table; nothing for anything else. And the other way.
std::optional<QMap<QString, QString>> table(const Json &object);
Json of(const QMap<QString, QString> &table);

}
