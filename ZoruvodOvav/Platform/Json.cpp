#include "Platform/Json.h"

#include <algorithm>

static void writeText(std::string &out, const Json &text, JsonText::Slashes slashes)
{
    const std::string plain = text.dump(-1, ' ', false, Json::error_handler_t::replace);
    if (slashes == JsonText::Slashes::Plain) {
        out += plain;
        return;
    }
    for (const char letter : plain) {
        if (letter == '/')
            out += '\\';
        out += letter;
    }
}

// `indent` is absent for the one-line form.
static void write(std::string &out, const Json &value, JsonText::Slashes slashes, std::optional<int> indent)
{
    if (value.is_string())
        return writeText(out, value, slashes);
    if (!value.is_structured()) {
        out += value.dump();
        return;
    }
    const bool isObject = value.is_object();
    const std::optional<int> inner = indent ? std::optional(*indent + 2) : std::nullopt;
    const auto breakLine = [&out](std::optional<int> to) {
        if (to)
            out.append("\n").append(*to, ' ');
    };
    out += isObject ? '{' : '[';
    bool isFirst = true;
    const auto next = [&] {
        if (!std::exchange(isFirst, false))
            out += ',';
        breakLine(inner);
    };
    if (isObject) {
        std::vector<std::pair<const std::string *, const Json *>> members;
        for (const auto &[name, member] : value.items())
            members.emplace_back(&name, &member);
        std::ranges::sort(members, [](const auto &left, const auto &right) { return *left.first < *right.first; });
        for (const auto &[name, member] : members) {
            next();
            writeText(out, *name, slashes);
            out += indent ? " : " : ":";
            write(out, *member, slashes, inner);
        }
    } else {
        for (const Json &element : value) {
            next();
            write(out, element, slashes, inner);
        }
    }
    if (!isFirst)
        breakLine(indent);
    out += isObject ? '}' : ']';
}

QByteArray JsonText::pretty(const Json &value, Slashes slashes)
{
    std::string out;
    write(out, value, slashes, 0);
    return QByteArray::fromStdString(out);
}

QByteArray JsonText::compact(const Json &value, Slashes slashes)
{
    std::string out;
    write(out, value, slashes, {});
    return QByteArray::fromStdString(out);
}

QByteArray JsonText::ordered(const Json &value)
{
    return QByteArray::fromStdString(value.dump(-1, ' ', false, Json::error_handler_t::replace));
}

// Values are written and let go by functions that call themselves: endless brackets would end the program.
static bool isTooDeep(const QByteArray &text)
{
    int depth = 0;
    bool isQuoted = false;
    for (const char *at = text.begin(); at != text.end(); ++at) {
        if (isQuoted && *at == '\\') {
            if (++at == text.end())
                break;
        } else if (*at == '"') {
            isQuoted = !isQuoted;
        } else if (!isQuoted && (*at == '[' || *at == '{')) {
            if (++depth > 512)
                return true;
        } else if (!isQuoted && (*at == ']' || *at == '}')) {
            --depth;
        }
    }
    return false;
}

std::optional<Json> JsonText::read(const QByteArray &text)
{
    if (isTooDeep(text))
        return {};
    Json value = Json::parse(text.begin(), text.end(), nullptr, false);
    return value.is_discarded() ? std::nullopt : std::optional(std::move(value));
}

const Json *JsonObject::member(const Json &object, const char *name)
{
    if (!object.is_object())
        return nullptr;
    const auto found = object.find(name);
    return found == object.end() ? nullptr : &*found;
}

std::optional<QString> JsonObject::text(const Json &object, const char *name)
{
    const Json *value = member(object, name);
    if (!value || !value->is_string())
        return {};
    const bool hasMark = value->get_ref<const std::string &>().starts_with("\ufeff"); // which Qt drops
    return hasMark ? u'\ufeff' + value->get<QString>() : value->get<QString>();
}

std::optional<double> JsonObject::number(const Json &object, const char *name)
{
    const Json *value = member(object, name);
    return value && value->is_number() ? std::optional(value->get<double>()) : std::nullopt;
}

std::optional<qint64> JsonObject::integer(const Json &object, const char *name)
{
    const Json *value = member(object, name);
    if (!value || !value->is_number())
        return {};
    if (value->is_number_integer())
        return value->is_number_unsigned() && value->get<quint64>() > quint64(std::numeric_limits<qint64>::max())
            ? std::nullopt
            : std::optional(value->get<qint64>());
    const double number = value->get<double>();
    return std::abs(number) < 9e15 && number == qint64(number) ? std::optional(qint64(number)) : std::nullopt;
}

std::optional<bool> JsonObject::boolean(const Json &object, const char *name)
{
    const Json *value = member(object, name);
    return value && value->is_boolean() ? std::optional(value->get<bool>()) : std::nullopt;
}

const Json &JsonObject::list(const Json &object, const char *name)
{
    static const Json none = Json::array();
    const Json *value = member(object, name);
    return value && value->is_array() ? *value : none;
}

const Json &JsonObject::object(const Json &object, const char *name)
{
    static const Json none = Json::object();
    const Json *value = member(object, name);
    return value && value->is_object() ? *value : none;
}

std::optional<QStringList> JsonObject::texts(const Json &object, const char *name)
{
    const Json *value = member(object, name);
    if (!value || !value->is_array() || !std::ranges::all_of(*value, [](const Json &element) { return element.is_string(); }))
        return {};
    return value->get<QStringList>();
}

std::optional<QMap<QString, QString>> JsonObject::table(const Json &object)
{
    if (!object.is_object())
        return {};
    QMap<QString, QString> table;
    for (const auto &[name, value] : object.items()) {
        if (!value.is_string())
            return {};
        table[QString::fromStdString(name)] = value.get<QString>();
    }
    return table;
}

Json JsonObject::of(const QMap<QString, QString> &table)
{
    Json object = Json::object();
    for (const auto &[name, value] : table.asKeyValueRange())
        object[name.toStdString()] = value;
    return object;
}
