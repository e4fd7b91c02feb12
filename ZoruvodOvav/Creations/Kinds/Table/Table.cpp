/*
 * Holds a CSV table against its JSON description and gives back sentences about what doesn't fit.
 * The header comes first, since cells are matched to columns by position; a problem there ends the
 * check. Then each row's field count, cells and formulas are checked, and last the totals, which
 * are worked out again from the rows. TableCheck gathers the sentences on the way, and what the
 * table states is compared with what was worked out through agree(), which allows for rounding.
 */
#include "Creations/Kinds/Table/Table.h"

#include "Creations/Kinds/Shared/SharedChecks.h"
#include "Formats/CSV.h"
#include "Formats/Documents/Workbook.h"
#include "Formats/Formula.h"
#include "Platform/Json.h"
#include "Platform/Text.h"

#include <QLocale>
#include <QRegularExpression>
#include <cmath>

using Workbook::Column;

QList<Column> Table::columns(const Json &description)
{
    const auto text = [](const Json &column, const char *key) { return JsonObject::text(column, key).value_or(""); };
    QList<Column> columns;
    // Names are trimmed here and compared trimmed later. A type other than "number" or "date" puts
    // no demand on the form of a cell, and a missing key counts as empty text.
    for (const Json &column : SharedChecks::items(description, "columns"))
        columns.append({Text::trimmedOfSpaces(text(column, "name")), text(column, "type"), text(column, "formula")});
    return columns;
}

static QString plain(double number)
{
    // Below 1e15 a whole number fits qint64 with room to spare, so 1200000 is written in full and
    // not as 1.2e+06. Other numbers get the fewest digits that read back as the same value.
    const bool isWhole = std::abs(number) < 1e15 && number == std::trunc(number);
    return isWhole ? QString::number(qint64(number)) : QString::number(number, 'g', QLocale::FloatingPointShortest);
}

// Money is rounded to cents, and half a cent isn't exact in binary: 0.13 is a little more than 0.005 away from 0.125.
static bool agree(double given, double workedOut)
{
    // The second bound takes over for amounts above about five million, where a fixed half cent
    // would be too strict for long sums: 10,000,000 may be off by 0.01.
    return std::abs(given - workedOut) <= std::max(0.005 + 1e-9, std::abs(workedOut) * 1e-9);
}

// Nothing for another function, or for one that needs numbers and has none.
static std::optional<double> totalOf(const QList<double> &values, const QString &function)
{
    const double sum = std::accumulate(values.begin(), values.end(), 0.0);
    // Sum and count are answered before the test for emptiness, so a column without numbers has 0
    // for both. The others would divide by zero or look for the least of nothing.
    if (function == "sum")
        return sum;
    if (function == "count")
        return values.size();
    if (values.isEmpty())
        return {};
    return function == "average" ? std::optional(sum / values.size())
        : function == "min"      ? std::optional(std::ranges::min(values))
        : function == "max"      ? std::optional(std::ranges::max(values))
                                 : std::nullopt;
}

namespace {

// Holds the rows of a table against what describes it.
class TableCheck {
public:
    TableCheck(const QList<QStringList> &rows, const Json &description, const QString &csv, const QString &json) :
        rows_(rows), description_(description), columns_(Table::columns(description)), csv_(csv), json_(json)
    {
    }

    QStringList problems();

private:
    std::optional<QString> problemWithHeader() const;
    void checkCell(qsizetype column, const QStringList &row, const QString &place);
    void checkTotal(const Json &total);

    // References, not copies: the rows and the description must outlive this object.
    // Table::problems() makes it and uses it within one expression, which keeps even temporaries
    // alive long enough.
    const QList<QStringList> &rows_;
    const Json &description_;
    const QList<Column> columns_;
    const QString csv_, json_;
    // Grows during problems() and is never emptied, so an object is good for one run.
    QStringList problems_;
};

}

std::optional<QString> TableCheck::problemWithHeader() const
{
    // Some programs write "ü" as two characters.
    const auto composed = [](const QString &name) { return name.normalized(QString::NormalizationForm_C); };
    QStringList names, header;
    for (const Column &column : columns_)
        names.append(composed(column.name));
    // A set drops duplicates: “Cost” and “Cost” make a set of 1 for 2 names. Names must differ
    // because a total finds its column by name.
    if (names.isEmpty() || names.contains("") || QSet(names.begin(), names.end()).size() < names.size())
        return json_ + " needs “columns”: a list of columns, each with its own “name”.";
    if (rows_.isEmpty())
        return csv_ + " is empty: it needs a header row and the data.";
    for (const QString &name : rows_[0])
        header.append(composed(Text::trimmedOfSpaces(name)));
    // Both sides are trimmed and composed by now, so only the names themselves, their number and
    // their order count.
    if (header != names)
        return csv_ + "'s first row must be the columns " + json_ + " names, in order: " + names.join(", ") + '.';
    if (rows_.size() == 1)
        return csv_ + " has its header but no rows yet.";
    return {};
}

// The row must have as many fields as there are columns; problems() sees to that before it calls
// this.
void TableCheck::checkCell(qsizetype at, const QStringList &row, const QString &place)
{
    static const QRegularExpression date(QRegularExpression::anchoredPattern(R"(\d{4}-\d{2}-\d{2})"));
    const Column &column = columns_[at];
    const QString text = Text::trimmedOfSpaces(row[at]);
    // An empty cell is allowed in a column of any type, and its formula isn't held against it.
    if (text.isEmpty())
        return;
    if (column.type == "number" && !Workbook::number(text))
        problems_.append(place + column.name + " is “" + row[at] +
            "”, but it's a number column: write plain numbers (1234.5), with no symbols or separators.");
    if (column.type == "date" && !date.match(text).hasMatch())
        problems_.append(place + column.name + " is “" + row[at] + "”, but it's a date column: write dates as 2026-11-10.");
    // A formula that can't be worked out becomes a sentence like the others, so the remaining
    // cells are still checked.
    try {
        const std::optional<double> workedOut = Workbook::workedOut(at, row, columns_), given = Workbook::number(text);
        if (workedOut && !agree(*given, *workedOut))
            problems_.append(
                place + column.name + " is " + plain(*given) + ", but " + column.formula + " gives " + plain(*workedOut) + '.');
    } catch (const Formula::Problem &problem) {
        problems_.append(place + column.name + "'s formula, " + column.formula + ", can't be worked out: " + problem.message() + '.');
    }
}

void TableCheck::checkTotal(const Json &total)
{
    const auto text = [&](const char *key, const char *usual) { return JsonObject::text(total, key).value_or(usual); };
    const QString start = json_ + ": the total “" + text("label", "A total") + "” ", function = text("function", ""),
                  name = text("column", "");
    const auto column = std::ranges::find(columns_, name, &Column::name);
    if (column == columns_.end()) {
        problems_.append(start + "names a column that isn't there.");
        return;
    }
    QList<double> values;
    // Skips the header, rows with a wrong field count, which are reported already, and cells that
    // don't read as numbers. If three rows give only 2 and 4, the count is 2 and the average 3.
    for (const QStringList &row : rows_.mid(1))
        if (const auto number = row.size() == columns_.size() ? Workbook::number(row[column - columns_.begin()]) : std::nullopt)
            values.append(*number);
    // Worked out first, since without a known function there is nothing to hold a given value
    // against. When the value is missing, the sentence tells the right one.
    const std::optional<double> workedOut = totalOf(values, function), given = JsonObject::number(total, "value");
    if (!workedOut)
        problems_.append(start + "needs a “function” (sum, average, min, max or count) of a column with numbers.");
    else if (!given)
        problems_.append(start + "is missing, but the " + function + " of " + name + " is " + plain(*workedOut) + '.');
    else if (!agree(*given, *workedOut))
        problems_.append(start + "is " + plain(*given) + ", but the " + function + " of " + name + " is " + plain(*workedOut) + '.');
}

QStringList TableCheck::problems()
{
    if (const std::optional<QString> problem = problemWithHeader())
        return {*problem};
    for (qsizetype at = 1; at < rows_.size(); ++at) {
        const QStringList &row = rows_[at];
        // Counted from 1 with the header as row 1, so rows_[1] is “row 2”.
        const QString place = csv_ + " row " + QString::number(at + 1);
        if (row.size() != columns_.size()) {
            problems_.append(place +
                QString(" has %1 fields; it needs %2. (Put a field in double quotes when it holds a comma.)")
                    .arg(row.size())
                    .arg(columns_.size()));
            // With a field too many or too few, the cells would be held against the wrong columns.
            continue;
        }
        for (qsizetype column = 0; column < columns_.size(); ++column)
            checkCell(column, row, place + ": ");
    }
    // A description without totals is fine: the list is then empty.
    for (const Json &total : SharedChecks::items(description_, "totals"))
        checkTotal(total);
    return StageChecks::limited(problems_);
}

QStringList Table::problems(const QList<QStringList> &rows, const Json &description, const QString &csv, const QString &json)
{
    return TableCheck(rows, description, csv, json).problems();
}

QStringList Table::check(const StageCheck &check, const Creation &creation)
{
    // The check needs two paths, the CSV file first. Both are also the names that the sentences
    // use.
    const QString &csv = check.paths[0], &json = check.paths[1];
    const QString text = StageChecks::text(csv, creation.folder);
    return problems(CSV::rows(text), StageChecks::object(json, creation.folder), csv, json);
}
