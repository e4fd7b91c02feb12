#include "Formats/Documents/DocumentText.h"
#include "Formats/Documents/OfficeParts.h"
#include "Formats/Documents/TextLimit.h"
#include "Formats/Documents/XMLEvents.h"
#include "Platform/Failure.h"
#include "Platform/Text.h"

#include <QFileInfo>
#include <algorithm>

using DocumentText::Parts;
using OfficeParts::Related;

namespace {

// The texts of a workbook, which its cells name by their numbers.
struct SharedStrings {
    QStringList texts{};
    QString missing{}; // in place of those that couldn't be read
};

}

static SharedStrings sharedStrings(const QByteArray &part)
{
    QStringList strings;
    bool isText = false, isSpoken = false; // how a word is said stands beside it
    const bool isWhole = readXML(part, [&](const XMLEvent &event) {
        if (event.starts(u"si"))
            strings.append("");
        else if (event.starts(u"rPh") || event.ends(u"rPh"))
            isSpoken = event.starts(u"rPh");
        else if (event.starts(u"t") || event.ends(u"t"))
            isText = event.starts(u"t");
        else if (event.kind == XMLEvent::Kind::Text && isText && !isSpoken && !strings.isEmpty())
            strings.last() += event.text;
    });
    return isWhole ? SharedStrings{strings} : SharedStrings{strings.mid(0, strings.size() - 1), "(damaged)"};
}

// "B7" is in column 1; nothing without letters.
static std::optional<qint64> columnOf(const QString &place)
{
    qint64 column = 0;
    for (const QChar letter : place) {
        if (!letter.isLetter() || column > 1 << 20)
            break;
        column = column * 26 + letter.unicode() - 64;
    }
    return column > 0 ? std::optional(column - 1) : std::nullopt;
}

static QStringList rows(const QByteArray &sheet, const SharedStrings &strings, TextLimit &limit)
{
    static constexpr qint64 columns = 16'384; // a sheet has no more
    QStringList rows;
    QMap<qint64, QString> row;
    QString type, value, formula;
    qint64 column = -1;
    bool isValue = false, isFormula = false;
    const bool isWhole = readXML(sheet, [&](const XMLEvent &event) {
        if (event.starts(u"row")) {
            row.clear();
            column = -1;
        } else if (event.starts(u"c")) {
            type = event.attribute(u"t").value_or("");
            value.clear();
            formula.clear();
            column = columnOf(event.attribute(u"r").value_or("")).value_or(column + 1); // without a place, one follows the other
        } else if (event.starts(u"v") || event.starts(u"t") || event.ends(u"v") || event.ends(u"t")) {
            isValue = event.kind == XMLEvent::Kind::Start;
        } else if (event.starts(u"f") || event.ends(u"f")) {
            isFormula = event.kind == XMLEvent::Kind::Start;
        } else if (event.kind == XMLEvent::Kind::Text && (isValue || isFormula)) {
            (isValue ? value : formula) += event.text;
        } else if (event.ends(u"c")) {
            bool isNumber = false;
            const qint64 number = value.toLongLong(&isNumber);
            QString text = type == "s"                  ? (isNumber ? strings.texts.value(number, strings.missing) : QString())
                : type == "b"                           ? (value == "1" ? "TRUE" : "FALSE")
                : value.isEmpty() && !formula.isEmpty() ? '=' + formula
                                                        : value;
            if (!text.isEmpty() && column < columns)
                row[column] = text.replace('\t', ' ').replace('\n', ' ');
        } else if (event.ends(u"row") && !row.isEmpty()) {
            QString line;
            for (qint64 at = 0; const auto &[place, text] : row.asKeyValueRange())
                line += QString(place - std::exchange(at, place), '\t') + text;
            limit.add(line.size());
            rows.append(line);
        }
    });
    if (!isWhole)
        rows.append(damagedHere);
    return rows;
}

QString DocumentText::workbook(const Parts &parts)
{
    const QString book = OfficeParts::partOf(parts, "", "officeDocument", "xl/workbook.xml");
    const SharedStrings strings = sharedStrings(parts.value(OfficeParts::partOf(parts, book, "sharedStrings", "xl/sharedStrings.xml")));
    const QMap<QString, Related> sheets = OfficeParts::related(parts, book);
    QStringList sections;
    TextLimit limit;
    int number = 0;
    const bool isWhole = readXML(parts.value(book), [&](const XMLEvent &event) {
        if (!event.starts(u"sheet"))
            return;
        const Related usual{.part = QString("xl/worksheets/sheet%1.xml").arg(++number)};
        const QString part = sheets.value(event.attribute(u"r:id").value_or(""), usual).part;
        if (!parts.contains(part))
            return;
        const QStringList lines = rows(parts[part], strings, limit);
        sections.append("## " + event.attribute(u"name").value_or("Sheet") + "\n\n" + (lines.isEmpty() ? "(Empty.)" : lines.join('\n')));
    });
    if (sections.isEmpty())
        throw Failure("The workbook has no sheets that can be read.");
    if (!isWhole)
        sections.append(damagedHere);
    return sections.join("\n\n");
}

static QStringList paragraphs(const QByteArray &slide)
{
    QStringList paragraphs;
    QString text;
    bool isText = false, isField = false; // a slide's number or date
    const bool isWhole = readXML(slide, [&](const XMLEvent &event) {
        if (event.starts(u"a:p")) {
            text.clear();
        } else if (event.starts(u"a:t") || event.ends(u"a:t")) {
            isText = event.kind == XMLEvent::Kind::Start;
        } else if (event.starts(u"a:fld") || event.ends(u"a:fld")) {
            isField = event.kind == XMLEvent::Kind::Start;
        } else if (event.starts(u"a:br")) {
            text += ' ';
        } else if (event.kind == XMLEvent::Kind::Text && isText && !isField) {
            text += event.text;
        } else if (event.ends(u"a:p")) {
            if (const QString trimmed = Text::trimmedOfSpaces(text); !trimmed.isEmpty())
                paragraphs.append(trimmed);
        }
    });
    if (!isWhole)
        paragraphs.append(damagedHere);
    return paragraphs;
}

static int slideNumber(const QString &part)
{
    QString digits;
    for (const QChar letter : QFileInfo(part).completeBaseName())
        if (letter.isDigit())
            digits += letter;
    return digits.toInt();
}

static QStringList slidesOf(const Parts &parts)
{
    const QString presentation = OfficeParts::partOf(parts, "", "officeDocument", "ppt/presentation.xml");
    const QMap<QString, Related> related = OfficeParts::related(parts, presentation);
    QStringList slides;
    const bool isWhole = readXML(parts.value(presentation), [&](const XMLEvent &event) {
        if (!event.starts(u"p:sldId"))
            return;
        if (const QString part = related.value(event.attribute(u"r:id").value_or("")).part; parts.contains(part))
            slides.append(part);
    });
    if (isWhole && !slides.isEmpty())
        return slides;
    slides.clear(); // all that there are, in the order of their names
    for (const QString &part : parts.keys())
        if (QFileInfo(part).path() == "ppt/slides" && part.endsWith(".xml"))
            slides.append(part);
    std::ranges::stable_sort(slides, {}, slideNumber);
    return slides;
}

static QStringList notesOf(const Parts &parts, const QString &slide)
{
    const bool isNamed = parts.contains(OfficeParts::relationsOf(slide));
    const QString usual = isNamed ? QString() : QString("ppt/notesSlides/notesSlide%1.xml").arg(slideNumber(slide));
    const QString notes = OfficeParts::partOf(parts, slide, "notesSlide", usual);
    return parts.contains(notes) ? paragraphs(parts[notes]) : QStringList();
}

QString DocumentText::presentation(const Parts &parts)
{
    QStringList sections;
    TextLimit limit;
    for (const QString &slide : slidesOf(parts)) {
        const QStringList text = paragraphs(parts[slide]), notes = notesOf(parts, slide);
        sections.append("## Slide " + QString::number(sections.size() + 1) + "\n\n" + (text.isEmpty() ? "(No text.)" : text.join('\n')) +
            Text::following("\n\nNotes: ", notes.join(' ')));
        limit.add(sections.last().size());
    }
    if (sections.isEmpty())
        throw Failure("The presentation has no slides that can be read.");
    return sections.join("\n\n");
}
