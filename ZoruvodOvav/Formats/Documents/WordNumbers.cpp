/*
 * Works out the numbers that Word shows before paragraphs. The constructor reads patterns, lists
 * and styles into maps, and next() uses them to complete a paragraph's place, move its count on
 * and write the level's text. The counts live on between calls, so next() has to be called once
 * for a paragraph, and in the order of the text.
 */
#include "Formats/Documents/WordNumbers.h"

#include "Formats/Documents/XMLEvents.h"

static QString value(const XMLEvent &event)
{
    return event.attribute(u"w:val").value_or("");
}

WordNumbers::WordNumbers(const QByteArray &lists, const QByteArray &styles)
{
    readLists(lists);
    readStyles(styles);
}

void WordNumbers::readLists(const QByteArray &lists)
{
    int pattern = 0, level = 0;
    std::optional<int> list; // one that follows a pattern, and may have changes to it
    readXML(lists, [&](const XMLEvent &event) {
        if (event.kind != XMLEvent::Kind::Start)
            return;
        if (event.name == u"w:abstractNum") {
            pattern = event.attribute(u"w:abstractNumId").value_or("").toInt();
        } else if (event.name == u"w:num") {
            list = event.attribute(u"w:numId").value_or("").toInt();
        } else if (event.name == u"w:abstractNumId" && list) {
            lists_[*list].pattern = value(event).toInt();
        } else if (event.name == u"w:lvl" || event.name == u"w:lvlOverride") {
            level = event.attribute(u"w:ilvl").value_or("").toInt();
        } else if (list) {
            // From the first w:num on, list stays set, and of a level only its new start is taken.
            // This needs the w:abstractNum elements to come first, as the format orders them.
            if (event.name == u"w:startOverride")
                lists_[*list].starts[level] = value(event).toInt();
        } else if (event.name == u"w:start") {
            patterns_[pattern][level].start = value(event).toInt();
        } else if (event.name == u"w:numFmt") {
            patterns_[pattern][level].kind = value(event);
        } else if (event.name == u"w:lvlText") {
            patterns_[pattern][level].text = value(event);
        } else if (event.name == u"w:pStyle") {
            patterns_[pattern][level].style = value(event);
        } else if (event.name == u"w:isLgl") {
            patterns_[pattern][level].isPlain = true;
        }
    });
}

void WordNumbers::readStyles(const QByteArray &styles)
{
    QString style;
    readXML(styles, [&](const XMLEvent &event) {
        if (event.starts(u"w:style"))
            style = event.attribute(u"w:styleId").value_or("");
        else if (event.starts(u"w:basedOn"))
            styles_[style].style = value(event);
        else if (event.starts(u"w:numId"))
            styles_[style].list = value(event).toInt();
        else if (event.starts(u"w:ilvl"))
            styles_[style].level = value(event).toInt();
    });
}

// Climbs through the styles until one names a list, and keeps the first level met on the way. A
// list that the paragraph names itself, even 0, stops this before the first step. The limit of 20
// ends a circle of styles.
void WordNumbers::fill(Place &place) const
{
    for (int depth = 0; !place.list && !place.style.isEmpty() && depth < 20; ++depth) {
        const Place style = styles_.value(place.style);
        place.list = style.list;
        if (!place.level)
            place.level = style.level;
        // A style may name its list without a level. Then the pattern tells it, by the level that
        // is tied to this style.
        if (place.list && !place.level)
            for (const auto &[level, known] : patterns_.value(lists_.value(*place.list).pattern).asKeyValueRange())
                if (known.style == place.style)
                    place.level = level;
        place.style = style.style;
    }
}

static QString roman(int number)
{
    static const std::pair<int, const char *> signs[] = {{1000, "m"}, {900, "cm"}, {500, "d"}, {400, "cd"}, {100, "c"}, {90, "xc"},
        {50, "l"}, {40, "xl"}, {10, "x"}, {9, "ix"}, {5, "v"}, {4, "iv"}, {1, "i"}};
    QString text;
    // Takes the largest sign that still fits, so the order of the table matters: 1994 gives m, cm,
    // xc and iv.
    for (const auto &[worth, sign] : signs)
        for (; number >= worth; number -= worth)
            text += sign;
    return text;
}

static QString written(int number, const QString &kind)
{
    // Letters and Roman numerals have no 0, and their length grows with the number, hence the
    // range. For 28, the letter at 27 % 26 = 1 is written 27 / 26 + 1 = 2 times: "bb".
    const int small = std::clamp(number, 1, 4000);
    const QString letters((small - 1) / 26 + 1, QChar('a' + (small - 1) % 26)); // aa follows z, and bb that
    return kind == "lowerLetter" ? letters
        : kind == "upperLetter"  ? letters.toUpper()
        : kind == "lowerRoman"   ? roman(small)
        : kind == "upperRoman"   ? roman(small).toUpper()
        : kind == "decimalZero"  ? QString("%1").arg(number, 2, 10, QChar('0'))
        : kind == "none"         ? QString()
                                 : QString::number(number);
}

QString WordNumbers::next(Place place)
{
    fill(place);
    if (!lists_.contains(place.list.value_or(0)))
        return {};
    const List &list = lists_[*place.list];
    const QMap<int, Level> &levels = patterns_[list.pattern];
    QMap<int, int> &counts = counts_[list.pattern];
    const int at = place.level.value_or(0);
    // Lists of one pattern share its counts. Only the first paragraph of a list drops those that
    // it starts anew; if later ones did so too, they would repeat the start.
    if (!begun_.contains(*place.list))
        for (const int level : list.starts.keys())
            counts.remove(level);
    begun_.insert(*place.list);
    const auto start = [&](int level) { return list.starts.value(level, levels.value(level).start); };
    counts[at] = counts.contains(at) ? counts[at] + 1 : start(at);
    // Deeper levels begin again after a new number: 1, 1.1, 1.2 and 2 are followed by 2.1.
    while (counts.lastKey() > at)
        counts.remove(counts.lastKey());

    const Level level = levels.value(at);
    // A bullet has moved the counts on as well, but has no number to show.
    if (level.kind == "bullet")
        return {};
    QString text = level.text;
    // With "%1.%2", counts of 3 and 2 and decimal levels, this gives "3.2". A level above that has
    // no count yet is written with its start.
    for (int above = 0; above <= at; ++above)
        text.replace('%' + QString::number(above + 1),
            written(counts.value(above, start(above)), level.isPlain ? "decimal" : levels.value(above).kind));
    return text.trimmed();
}
