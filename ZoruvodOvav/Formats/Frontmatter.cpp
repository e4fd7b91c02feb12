#include "Formats/Frontmatter.h"

#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Text.h"

#include <QFileInfo>
#include <QRegularExpression>

namespace {

struct Parts {
    QStringList block; // its lines, from one delimiter to the other
    QString below; // with the line end that stands before it
};

}

static std::optional<Parts> split(QString text)
{
    text.replace("\r\n", "\n");
    QStringList block;
    for (qsizetype from = 0, end = 0; end >= 0; from = end + 1) {
        end = text.indexOf('\n', from);
        block.append(text.mid(from, end < 0 ? -1 : end - from));
        const bool isDelimiter = Text::trimmedOfSpaces(block.last()) == "---";
        if (isDelimiter && block.size() > 1)
            return Parts{.block = block, .below = end < 0 ? QString() : text.mid(end)};
        if (!isDelimiter && block.size() == 1)
            return {};
    }
    return {};
}

static Parts partsOf(const QString &file)
{
    if (std::optional<Parts> parts = split(Files::existingText(file)))
        return *parts;
    throw Failure(QFileInfo(file).fileName() + " has no frontmatter.");
}

static bool isItem(const QString &line)
{
    return line == "-" || line.startsWith("- ");
}

// Whether the line belongs to the setting above it. YAML's lists need no indentation.
static bool isBelow(const QString &line)
{
    return line.startsWith(' ') || line.startsWith('\t') || isItem(line);
}

static bool isBetween(const QString &value, char first, char last)
{
    return value.size() >= 2 && value.startsWith(first) && value.endsWith(last);
}

static QString unquoted(QString value)
{
    const bool isList = value.contains(',');
    while (true) {
        const QString inside = value.mid(1, value.size() - 2);
        if (isBetween(value, '"', '"'))
            return QString(inside).replace("\\\"", "\"");
        if (isBetween(value, '\'', '\''))
            return QString(inside).replace("''", "'");
        if (!isBetween(value, '[', ']'))
            return value;
        if (isList) {
            QStringList pieces = inside.split(',', Qt::SkipEmptyParts);
            for (QString &piece : pieces)
                piece = unquoted(Text::trimmedOfSpaces(piece));
            return pieces.join(' ');
        }
        value = Text::trimmedOfSpaces(inside);
    }
}

static std::pair<QString, QString> splitAtColon(const QString &line)
{
    const qsizetype colon = line.indexOf(':');
    return {Text::trimmedOfSpaces(line.left(colon)), Text::trimmedOfSpaces(line.mid(colon + 1))};
}

static Frontmatter::Value blockValue(const QStringList &block)
{
    if (block.isEmpty())
        return QString();
    if (std::all_of(block.begin(), block.end(), [](const QString &line) { return line.isEmpty() || isItem(line); })) {
        QStringList items;
        for (const QString &line : block)
            if (!line.isEmpty())
                items.append(unquoted(Text::trimmedOfSpaces(line.mid(1))));
        return items;
    }
    Frontmatter::Map map;
    for (const QString &line : block) {
        if (!line.contains(':'))
            continue;
        const auto [key, value] = splitAtColon(line);
        map[unquoted(key)] = unquoted(value);
    }
    return map;
}

static Frontmatter::Value valueOf(const QString &written, const QStringList &block)
{
    if (written.startsWith('|'))
        return block.join('\n').trimmed();
    if (written.startsWith('>'))
        return block.join(' ').trimmed();
    return written.isEmpty() ? blockValue(block) : unquoted(written);
}

std::optional<Frontmatter> Frontmatter::read(const QString &text)
{
    const std::optional<Parts> parts = split(text);
    if (!parts)
        return {};
    Frontmatter read{.fields = {}, .body = parts->below.trimmed()};
    const QStringList header = parts->block.mid(1, parts->block.size() - 2);
    for (qsizetype at = 0; at < header.size();) {
        const QString &line = header[at++];
        if (isBelow(line) || line.startsWith('#') || !line.contains(':'))
            continue;
        QStringList block;
        for (; at < header.size() && (header[at].isEmpty() || isBelow(header[at])); ++at)
            block.append(Text::trimmedOfSpaces(header[at]));
        while (!block.isEmpty() && block.last().isEmpty())
            block.removeLast();
        const auto [key, written] = splitAtColon(line);
        read.fields[key] = valueOf(written, block);
    }
    return read;
}

QString Frontmatter::text(const QString &key) const
{
    const Value value = fields.value(key);
    if (const QStringList *list = std::get_if<QStringList>(&value))
        return list->join(' ');
    const QString *text = std::get_if<QString>(&value);
    return text ? *text : QString();
}

std::optional<QStringList> Frontmatter::names(const QString &key) const
{
    const auto found = fields.find(key);
    if (found == fields.end() || std::holds_alternative<Map>(*found))
        return {};
    QStringList names;
    if (const QStringList *list = std::get_if<QStringList>(&*found))
        names = *list;
    else
        names = QString(std::get<QString>(*found)).replace(',', ' ').split(' ', Qt::SkipEmptyParts);
    for (QString &name : names)
        name = name.toLower();
    return names;
}

QString Frontmatter::oneLine(const QString &text)
{
    // Other readers of YAML refuse a file that holds any control character but a tab.
    static const QRegularExpression lineBreakOrControl("[\\x00-\\x08\\n-\\x1f\\x7f-\\x{9f}\\x{2028}\\x{2029}]");
    QStringList pieces;
    for (const QString &piece : text.split(lineBreakOrControl))
        if (const QString trimmed = Text::trimmedOfSpaces(piece); !trimmed.isEmpty())
            pieces.append(trimmed);
    return pieces.join(' ');
}

// Whether the text stands for itself without quotes, here and for every reader of YAML.
static bool isPlain(const QString &text)
{
    static const QRegularExpression sign(R"(^[,\[\]{}#&*!|>'"%@`]|^[-?:]( |$)|:( |$)| #|\t)");
    static const QRegularExpression word("^(true|false|yes|no|on|off|y|n|null|~|=|<<)$", QRegularExpression::CaseInsensitiveOption);
    static const QRegularExpression number(
        R"(^[-+]?(\.?\d[\d_.:]*(e[-+]?\d+)?|0[box][\da-f_]+|\.inf|\.nan)$)", QRegularExpression::CaseInsensitiveOption);
    static const QRegularExpression time(R"(^\d{4}-\d\d?-\d\d?([Tt ].*)?$)");
    return !sign.match(text).hasMatch() && !word.match(text).hasMatch() && !number.match(text).hasMatch() && !time.match(text).hasMatch();
}

QString Frontmatter::quoted(const QString &value)
{
    const QString text = oneLine(value);
    // In double quotes a backslash means more to other readers than to this one; in single ones it means nothing to any.
    if (text.contains('\\'))
        return '\'' + QString(text).replace("'", "''") + '\'';
    return '"' + QString(text).replace("\"", "\\\"") + '"';
}

QString Frontmatter::written(const QString &value)
{
    const QString text = oneLine(value);
    return isPlain(text) ? text : quoted(text);
}

QStringList Frontmatter::line(const QString &key, const QString &value)
{
    const QString name = QString(key).remove(':'); // a key ends at its first colon
    return {name + ": " + written(value)};
}

std::recursive_mutex Frontmatter::changing;

static void put(const Frontmatter::Change &change, QStringList &block)
{
    const auto closing = block.end() - 1;
    const auto first = std::find_if(block.begin() + 1, closing, [&](const QString &line) { return line.startsWith(change.key + ':'); });
    const auto last = first == closing ? closing : std::find_if_not(first + 1, closing, isBelow);
    const qsizetype place = first - block.begin();
    block.erase(first, last);
    block = block.mid(0, place) + *change.lines + block.mid(place);
}

void Frontmatter::change(const QList<Change> &changes, const std::optional<QString> &body, const QString &file)
{
    const std::lock_guard lock(changing);
    Parts parts = partsOf(file);
    for (const Change &change : changes) {
        if (!change.lines)
            continue;
        if (change.key == "name" && change.lines == line("name", ""))
            throw Failure("A name is needed.");
        put(change, parts.block);
    }
    if (body)
        parts.below = body->trimmed().isEmpty() ? "\n" : "\n\n" + body->trimmed() + '\n';
    Files::write(file, (parts.block.join('\n') + parts.below).toUtf8());
}

void Frontmatter::set(const QString &key, const QStringList &lines, const QString &file)
{
    change({{key, lines}}, {}, file);
}

void Frontmatter::setBody(const QString &body, const QString &file)
{
    change({}, body, file);
}
