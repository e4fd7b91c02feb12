#include "Platform/Text.h"

#include <QDateTime>
#include <QHash>
#include <QLocale>
#include <QTimeZone>
#include <memory>
#include <unicode/brkiter.h>
#include <unicode/coll.h>
#include <unicode/datefmt.h>
#include <unicode/listformatter.h>
#include <unicode/measfmt.h>
#include <unicode/measunit.h>
#include <unicode/measure.h>
#include <unicode/numberformatter.h>
#include <unicode/reldatefmt.h>

static icu::UnicodeString toICU(const QString &text)
{
    return icu::UnicodeString(reinterpret_cast<const char16_t *>(text.utf16()), int32_t(text.size()));
}

static QString fromICU(const icu::UnicodeString &text)
{
    return QString(reinterpret_cast<const QChar *>(text.getBuffer()), text.length());
}

// Most texts are plain ASCII without CR LF, in which each unit is a character.
static bool isPlain(const QString &text)
{
    return std::all_of(text.begin(), text.end(), [](QChar unit) { return unit.unicode() < 0x80 && unit != '\r'; });
}

static icu::BreakIterator &breaks(const QString &text)
{
    thread_local std::unique_ptr<icu::BreakIterator> iterator = [] {
        UErrorCode status = U_ZERO_ERROR;
        return std::unique_ptr<icu::BreakIterator>(icu::BreakIterator::createCharacterInstance(icu::Locale::getRoot(), status));
    }();
    thread_local icu::UnicodeString held; // the iterator reads from it
    held = toICU(text);
    iterator->setText(held);
    return *iterator;
}

qsizetype Text::count(const QString &text)
{
    if (isPlain(text))
        return text.size();
    icu::BreakIterator &next = breaks(text);
    qsizetype count = 0;
    while (next.next() != icu::BreakIterator::DONE)
        ++count;
    return count;
}

// Where the character number `count` begins; the text's end when it has fewer.
static qsizetype placeOf(const QString &text, qsizetype count)
{
    if (count <= 0)
        return 0;
    // A character has at least one unit, so only so many units decide whether the beginning is plain.
    if (isPlain(text.left(count + 1)))
        return std::min(count, text.size());
    const int32_t place = breaks(text).next(int32_t(std::min<qsizetype>(count, std::numeric_limits<int32_t>::max())));
    return place == icu::BreakIterator::DONE ? text.size() : place;
}

bool Text::isLongerThan(const QString &text, qsizetype most)
{
    return text.size() > most && placeOf(text, most) < text.size();
}

QString Text::first(const QString &text, qsizetype most)
{
    return text.size() <= most ? text : text.left(placeOf(text, most));
}

QString Text::last(const QString &text, qsizetype most)
{
    if (text.size() <= most)
        return text;
    if (most <= 0)
        return {};
    if (isPlain(text))
        return text.right(most);
    icu::BreakIterator &back = breaks(text);
    int32_t place = back.last();
    for (qsizetype at = 0; at < most && place > 0; ++at)
        place = back.previous();
    return text.mid(place);
}

QString Text::withoutFirst(const QString &text, qsizetype count)
{
    return text.mid(placeOf(text, count));
}

QStringList Text::words(const QString &text)
{
    return text.simplified().split(' ', Qt::SkipEmptyParts);
}

QString Text::shortened(const QString &text, qsizetype most, const QString &ellipsis)
{
    return isLongerThan(text, most) ? first(text, most) + ellipsis : text;
}

QString Text::trimmedOfSpaces(const QString &text)
{
    const auto isSpace = [](QChar unit) { return unit == '\t' || unit.category() == QChar::Separator_Space; };
    qsizetype from = 0, to = text.size();
    while (from < to && isSpace(text[from]))
        ++from;
    while (to > from && isSpace(text[to - 1]))
        --to;
    return text.mid(from, to - from);
}

QString Text::withoutAccents(const QString &text)
{
    static const QHash<QChar, QString> whole{ // letters from which no accent can be taken
        {u'ß', "ss"}, {u'ı', "i"}, {u'ø', "o"}, {u'ł', "l"}, {u'đ', "d"}, {u'ð', "d"}, {u'þ', "th"}, {u'æ', "ae"}, {u'œ', "oe"}};
    QString plain;
    for (const QChar unit : text.normalized(QString::NormalizationForm_D))
        if (const auto letters = unit < u'ß' ? whole.cend() : whole.constFind(unit); letters != whole.cend())
            plain.append(*letters);
        else if (unit.category() != QChar::Mark_NonSpacing)
            plain.append(unit);
    return plain.normalized(QString::NormalizationForm_C);
}

QString Text::folded(const QString &text)
{
    return withoutAccents(text.normalized(QString::NormalizationForm_D).toCaseFolded()); // "İ" has no small form of its own
}

static QString list(const QStringList &items, UListFormatterType type)
{
    std::vector<icu::UnicodeString> texts;
    for (const QString &item : items)
        texts.push_back(toICU(item));
    UErrorCode status = U_ZERO_ERROR;
    const std::unique_ptr<icu::ListFormatter> formatter(
        icu::ListFormatter::createInstance(icu::Locale::getUS(), type, ULISTFMT_WIDTH_WIDE, status));
    icu::UnicodeString joined;
    formatter->format(texts.data(), int32_t(texts.size()), joined, status);
    return fromICU(joined);
}

QString Text::andList(const QStringList &items)
{
    return list(items, ULISTFMT_TYPE_AND);
}

QString Text::orList(const QStringList &items)
{
    return list(items, ULISTFMT_TYPE_OR);
}

// The user's own for "LC_TIME" or the like: the name of a `QLocale` is that of the one for numbers.
static icu::Locale usersLocale(const char *category)
{
    for (const char *name : {"LC_ALL", category, "LANG"})
        if (const QString locale = qEnvironmentVariable(name); !locale.isEmpty())
            return icu::Locale(QLocale(locale).name().toLatin1());
    return icu::Locale("C");
}

bool Text::isBefore(const QString &left, const QString &right)
{
    thread_local const std::unique_ptr<icu::Collator> collator = [] {
        UErrorCode status = U_ZERO_ERROR;
        std::unique_ptr<icu::Collator> made(icu::Collator::createInstance(usersLocale("LC_COLLATE"), status));
        made->setAttribute(UCOL_NUMERIC_COLLATION, UCOL_ON, status);
        made->setStrength(icu::Collator::SECONDARY);
        return made;
    }();
    UErrorCode status = U_ZERO_ERROR;
    return collator->compare(toICU(left), toICU(right), status) == UCOL_LESS;
}

QString Text::number(qint64 value)
{
    return QLocale(QLocale::English, QLocale::UnitedStates).toString(value);
}

QString Text::counted(qint64 count, const QString &thing, bool hasMore)
{
    return QString::number(count) + (hasMore ? "+ " : " ") + thing + (count == 1 ? "" : "s");
}

QString Text::shortNumber(qint64 value, std::optional<int> decimals)
{
    UErrorCode status = U_ZERO_ERROR;
    icu::number::LocalizedNumberFormatter formatter =
        icu::number::NumberFormatter::withLocale(icu::Locale::getUS()).notation(icu::number::Notation::compactShort());
    if (decimals)
        formatter = formatter.precision(icu::number::Precision::maxFraction(*decimals));
    return fromICU(formatter.formatInt(value, status).toString(status));
}

static UMeasureFormatWidth measureWidth(Text::Width width)
{
    return width == Text::Width::Wide ? UMEASFMT_WIDTH_WIDE : width == Text::Width::Short ? UMEASFMT_WIDTH_SHORT : UMEASFMT_WIDTH_NARROW;
}

QString Text::duration(std::chrono::seconds length, int units, Width width, std::chrono::seconds largest)
{
    UErrorCode status = U_ZERO_ERROR;
    const icu::MeasureFormat formatter(icu::Locale::getUS(), measureWidth(width), status);
    const std::pair<qint64, icu::MeasureUnit *(*)(UErrorCode &)> all[] = {
        {86400, icu::MeasureUnit::createDay},
        {3600, icu::MeasureUnit::createHour},
        {60, icu::MeasureUnit::createMinute},
        {1, icu::MeasureUnit::createSecond},
    };
    qint64 left = std::max<qint64>(length.count(), 0);
    std::vector<icu::Measure> measures;
    for (const auto &[seconds, unit] : all) {
        if (seconds > largest.count())
            continue;
        if (int(measures.size()) == units)
            break;
        const qint64 amount = left / seconds;
        left %= seconds;
        if (amount > 0 || (seconds == 1 && measures.empty()))
            measures.emplace_back(icu::Formattable(int64_t(amount)), unit(status), status);
    }
    icu::UnicodeString text;
    icu::FieldPosition place;
    formatter.formatMeasures(measures.data(), int32_t(measures.size()), text, place, status);
    return fromICU(text);
}

QString Text::relativeTime(std::chrono::seconds length, Width width)
{
    UErrorCode status = U_ZERO_ERROR;
    const UDateRelativeDateTimeFormatterStyle style = width == Width::Wide ? UDAT_STYLE_LONG
        : width == Width::Short                                            ? UDAT_STYLE_SHORT
                                                                           : UDAT_STYLE_NARROW;
    const icu::RelativeDateTimeFormatter formatter(icu::Locale::getUS(), nullptr, style, UDISPCTX_CAPITALIZATION_NONE, status);
    const std::pair<qint64, URelativeDateTimeUnit> all[] = {
        {365 * 86400, UDAT_REL_UNIT_YEAR},
        {30 * 86400, UDAT_REL_UNIT_MONTH},
        {7 * 86400, UDAT_REL_UNIT_WEEK},
        {86400, UDAT_REL_UNIT_DAY},
        {3600, UDAT_REL_UNIT_HOUR},
        {60, UDAT_REL_UNIT_MINUTE},
        {1, UDAT_REL_UNIT_SECOND},
    };
    icu::UnicodeString text;
    for (const auto &[seconds, unit] : all) {
        const qint64 amount = length.count() / seconds;
        if (amount != 0 || seconds == 1) {
            formatter.format(double(amount), unit, text, status);
            break;
        }
    }
    return fromICU(text);
}

static QString formatted(const QDateTime &time, icu::DateFormat &format)
{
    format.adoptTimeZone(icu::TimeZone::createTimeZone(toICU(QString::fromLatin1(time.timeZone().id()))));
    icu::UnicodeString text;
    return fromICU(format.format(UDate(time.toMSecsSinceEpoch()), text));
}

QString Text::dateAndTime(const QDateTime &time, Width width)
{
    using Format = icu::DateFormat;
    const bool isWide = width == Width::Wide;
    const std::unique_ptr<Format> format(Format::createDateTimeInstance(
        isWide ? Format::kFull : Format::kMedium, isWide ? Format::kFull : Format::kShort, usersLocale("LC_TIME")));
    return formatted(time, *format);
}

QString Text::partsOfTime(const QDateTime &time, const char *parts)
{
    UErrorCode status = U_ZERO_ERROR;
    const std::unique_ptr<icu::DateFormat> format(icu::DateFormat::createInstanceForSkeleton(parts, usersLocale("LC_TIME"), status));
    return formatted(time, *format);
}
