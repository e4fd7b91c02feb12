#include "Formats/Checklist.h"

#include "Platform/Text.h"

#include <QRegularExpression>

static std::optional<Checklist::Item> itemIn(const QString &line)
{
    static const QRegularExpression pattern(QRegularExpression::anchoredPattern(R"(- \[([ xX])\] (.+?)(?: \((@[A-Za-z0-9-]+)\))?\s*)"),
        QRegularExpression::UseUnicodePropertiesOption);
    const QRegularExpressionMatch match = pattern.match(line);
    if (!match.hasMatch())
        return {};
    return Checklist::Item{.text = match.captured(2), .done = match.captured(1) != " ", .owner = match.captured(3), .notes = {}};
}

// Nothing when the line was understood, else what is wrong with it.
static QString take(const QString &line, Checklist &list)
{
    const QString trimmed = Text::trimmedOfSpaces(line);
    if (trimmed.isEmpty())
        return {};
    if (line.startsWith("# ")) {
        if (!list.title.isEmpty() || !list.sections.isEmpty())
            return "only one title (# …), on the first line.";
        list.title = Text::trimmedOfSpaces(trimmed.mid(2));
        return {};
    }
    if (line.startsWith("## ")) {
        list.sections.append({.name = Text::trimmedOfSpaces(trimmed.mid(3)), .items = {}});
        return {};
    }
    if (const std::optional<Checklist::Item> item = itemIn(line)) {
        if (list.sections.isEmpty())
            list.sections.append(Checklist::Section());
        list.sections.last().items.append(*item);
        return {};
    }
    const bool isNote = line.startsWith("  ") || line.startsWith('\t');
    if (isNote && !list.sections.isEmpty() && !list.sections.last().items.isEmpty()) {
        list.sections.last().items.last().notes.append(trimmed);
        return {};
    }
    return "“" + Text::first(trimmed, 40) + "” isn't a title (# …), a section (## …), an item (- [ ] …) or an indented note.";
}

Checklist Checklist::read(QString text)
{
    Checklist list;
    const QStringList lines = text.replace("\r\n", "\n").split('\n');
    for (qsizetype at = 0; at < lines.size(); ++at)
        if (const QString problem = take(lines[at], list); !problem.isEmpty())
            list.problems.append(QString("Line %1: ").arg(at + 1) + problem);
    if (list.title.isEmpty())
        list.problems.prepend("It needs a title on the first line: # Title.");
    if (list.items().isEmpty())
        list.problems.append("It needs at least one item: - [ ] Something to do.");
    return list;
}

QList<Checklist::Item> Checklist::items() const
{
    QList<Item> items;
    for (const Section &section : sections)
        items += section.items;
    return items;
}

qsizetype Checklist::doneCount() const
{
    const QList<Item> all = items();
    return std::ranges::count(all, true, &Item::done);
}
