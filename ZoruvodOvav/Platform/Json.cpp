#include "Platform/Json.h"

#include <QChar>
#include <algorithm>
#include <charconv>

// Texts are read and written here, ten times as fast as the library does it: that takes each letter by itself, and pictures are texts of
// many megabytes.

// Letters with a short form: behind a backslash, and what that means.
static constexpr std::string_view escapes = "\"\\/bfnrt", meant = "\"\\/\b\f\n\r\t";

static void writeText(std::string &out, const std::string &text, JsonText::Slashes slashes)
{
    if (!QByteArrayView(text).isValidUtf8()) { // replacement characters come in
        const std::string whole = Json::parse(Json(text).dump(-1, ' ', false, Json::error_handler_t::replace));
        return writeText(out, whole, slashes);
    }
    const bool escapesSlashes = slashes == JsonText::Slashes::Escaped;
    const auto isEscaped = [&](char letter) {
        return uchar(letter) < ' ' || letter == '"' || letter == '\\' || (letter == '/' && escapesSlashes);
    };
    out += '"';
    for (auto at = text.begin();; ++at) {
        const auto next = std::find_if(at, text.end(), isEscaped);
        out.append(at, next);
        if (next == text.end())
            break;
        at = next;
        out += '\\';
        if (const size_t found = meant.find(*at); found != meant.npos)
            out += escapes[found];
        else
            out.append("u00").append({"01"[*at >> 4], "0123456789abcdef"[*at & 15]});
    }
    out += '"';
}

namespace {

struct Form {
    JsonText::Slashes slashes = JsonText::Slashes::Plain;
    std::optional<int> indent{}; // absent for the one-line form
    bool isSorted = true;
};

}

static void write(std::string &out, const Json &value, const Form &form)
{
    if (value.is_string())
        return writeText(out, value.get_ref<const std::string &>(), form.slashes);
    if (!value.is_structured()) {
        out += value.dump();
        return;
    }
    const bool isObject = value.is_object();
    Form inner = form;
    if (inner.indent)
        *inner.indent += 2;
    const auto breakLine = [&out](std::optional<int> to) {
        if (to)
            out.append("\n").append(*to, ' ');
    };
    out += isObject ? '{' : '[';
    bool isFirst = true;
    const auto next = [&] {
        if (!std::exchange(isFirst, false))
            out += ',';
        breakLine(inner.indent);
    };
    if (isObject) {
        std::vector<std::pair<const std::string *, const Json *>> members;
        for (const auto &[name, member] : value.get_ref<const Json::object_t &>())
            members.emplace_back(&name, &member);
        if (form.isSorted)
            std::ranges::sort(members, [](const auto &left, const auto &right) { return *left.first < *right.first; });
        for (const auto &[name, member] : members) {
            next();
            writeText(out, *name, form.slashes);
            out += form.indent ? " : " : ":";
            write(out, *member, inner);
        }
    } else {
        for (const Json &element : value) {
            next();
            write(out, element, inner);
        }
    }
    if (!isFirst)
        breakLine(form.indent);
    out += isObject ? '}' : ']';
}

static QByteArray written(const Json &value, const Form &form)
{
    std::string out;
    write(out, value, form);
    return QByteArray::fromStdString(out);
}

QByteArray JsonText::pretty(const Json &value, Slashes slashes)
{
    return written(value, {.slashes = slashes, .indent = 0});
}

QByteArray JsonText::compact(const Json &value, Slashes slashes)
{
    return written(value, {.slashes = slashes});
}

QByteArray JsonText::ordered(const Json &value)
{
    return written(value, {.isSorted = false});
}

namespace {

// Understands what the library's own reader does. Numbers, and what else is short and rare, are left to that.
class Reader {
public:
    explicit Reader(const QByteArray &text) : at_(text.begin()), end_(text.end()) { }

    std::optional<Json> read()
    {
        if (std::string_view(at_, end_).starts_with("\ufeff"))
            at_ += 3;
        Json value;
        // A file may end in zeros, as after a crash.
        return take(value) && (next() == '\0') ? std::optional(std::move(value)) : std::nullopt;
    }

private:
    // The next letter that isn't space; zero at the end.
    char next()
    {
        while (at_ != end_ && (*at_ == ' ' || *at_ == '\n' || *at_ == '\r' || *at_ == '\t'))
            ++at_;
        return at_ == end_ ? '\0' : *at_;
    }

    bool skip(char letter)
    {
        const bool isThere = next() == letter;
        at_ += isThere;
        return isThere;
    }

    bool take(Json &value)
    {
        switch (next()) {
        case '{':
        case '[':
            return takeMembers(value);
        case '"':
            value = std::string();
            return takeText(value.get_ref<std::string &>());
        default:
            return takeWord(value);
        }
    }

    bool takeMembers(Json &value)
    {
        const bool isObject = *at_++ == '{';
        const char close = isObject ? '}' : ']';
        value = isObject ? Json::object() : Json::array();
        if (skip(close))
            return true;
        // Values are written and let go by functions that call themselves: endless brackets would end the program.
        if (++depth_ > 512)
            return false;
        std::string name;
        do {
            if (isObject && !(next() == '"' && takeText(name) && skip(':')))
                return false;
            if (!take(isObject ? value[name] : value.emplace_back()))
                return false;
        } while (skip(','));
        --depth_;
        return skip(close);
    }

    bool takeText(std::string &text)
    {
        text.clear();
        for (++at_;;) {
            const char *const start = at_;
            while (at_ != end_ && *at_ != '"' && *at_ != '\\' && uchar(*at_) >= ' ')
                ++at_;
            text.append(start, at_);
            if (at_ == end_ || uchar(*at_) < ' ')
                return false;
            if (*at_++ == '"')
                return true;
            if (!takeEscaped(text))
                return false;
        }
    }

    bool takeEscaped(std::string &text)
    {
        if (at_ == end_)
            return false;
        if (const size_t found = escapes.find(*at_); found != escapes.npos) {
            text += meant[found];
            ++at_;
            return true;
        }
        std::optional<char32_t> letter = takeNumber();
        if (letter && QChar::isHighSurrogate(*letter)) {
            const std::optional<char32_t> low = at_ != end_ && *at_++ == '\\' ? takeNumber() : std::nullopt;
            letter = low && QChar::isLowSurrogate(*low) ? std::optional(QChar::surrogateToUcs4(*letter, *low)) : std::nullopt;
        }
        if (!letter || QChar::isSurrogate(*letter))
            return false;
        text += QString::fromUcs4(&*letter, 1).toStdString();
        return true;
    }

    // "u00e4"
    std::optional<char32_t> takeNumber()
    {
        ushort number = 0;
        if (end_ - at_ < 5 || *at_ != 'u' || std::from_chars(at_ + 1, at_ + 5, number, 16).ptr != at_ + 5)
            return {};
        at_ += 5;
        return number;
    }

    bool takeWord(Json &value)
    {
        const char *const start = at_;
        while (at_ != end_ && (std::isalnum(uchar(*at_)) || *at_ == '-' || *at_ == '+' || *at_ == '.'))
            ++at_;
        const std::string_view word(start, at_);
        quint64 number = 0;
        if (const auto [end, error] = std::from_chars(start, at_, number);
            end == at_ && error == std::errc() && (*start != '0' || at_ - start == 1))
            value = number;
        else if (word == "true" || word == "false")
            value = word == "true";
        else
            value = Json::parse(word, nullptr, false);
        return !value.is_discarded();
    }

    const char *at_;
    const char *const end_;
    int depth_ = 0;
};

}

std::optional<Json> JsonText::read(const QByteArray &text)
{
    return QByteArrayView(text).isValidUtf8() ? Reader(text).read() : std::nullopt;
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
