/*
 * Writes a table as a spreadsheet workbook of one sheet, in which formulas stay formulas beside
 * the values that were given. write() makes the sheet's name from the title and hands all parts to
 * OfficeParts. sheet() first settles which columns are numbers, how wide they are and how they are
 * rounded, then joins header, rows and totals from functions that return pieces of XML. Columns
 * are counted from 0 in the code, while the sheet has its header in row 1 and the data from row 2
 * on. The style numbers in the cells are places in the list of styles().
 */
#include "Formats/Documents/Workbook.h"

#include "Formats/Documents/OfficeParts.h"
#include "Formats/Formula.h"
#include "Platform/Text.h"

#include <QDate>
#include <QLocale>
#include <QRegularExpression>
#include <algorithm>
#include <cmath>

using OfficeParts::escaped;
using Workbook::Column;
using Workbook::Total;

static const QString mainNamespace = "xmlns=\"http://schemas.openxmlformats.org/spreadsheetml/2006/main\"";

// "A", "B" … "Z", "AA"
static QString letters(qsizetype column)
{
    // No letter stands for 0, so the part to the left is one less than in a usual number system:
    // 26 gives letters(0) and "A", which is "AA", and 701 gives letters(25) and "Z", which is
    // "ZZ".
    const QString last(QChar('A' + char(column % 26)));
    return column < 26 ? last : letters(column / 26 - 1) + last;
}

static QString written(double number)
{
    // The shortest text that reads back as the same number, so 0.1 stays "0.1". A whole number
    // such as 3 becomes "3.0".
    const QString text = QString::number(number, 'g', QLocale::FloatingPointShortest);
    return text.contains('.') || text.contains('e') ? text : text + ".0";
}

std::optional<double> Workbook::number(const QString &cell)
{
    bool isNumber = false;
    const double number = Text::trimmedOfSpaces(cell).toDouble(&isNumber);
    return isNumber && std::isfinite(number) ? std::optional(number) : std::nullopt;
}

// Gives nothing unless the cell itself has a number, and so has every column that the formula
// names. A name that is no column passes this test and is left to Formula::value, which gets no
// number for it. Callers have to be ready for a Formula::Problem; exactly() turns it into nothing.
std::optional<double> Workbook::workedOut(qsizetype column, const QStringList &row, const QList<Column> &columns)
{
    const QString &formula = columns[column].formula;
    const auto numberOf = [&](const QString &name) {
        const auto found = std::ranges::find(columns, name, &Column::name);
        return found == columns.end() ? std::nullopt : number(row.value(found - columns.begin()));
    };
    const auto hasNone = [&](const QString &name) {
        return std::ranges::find(columns, name, &Column::name) != columns.end() && !numberOf(name);
    };
    if (formula.isEmpty() || !number(row.value(column)) || std::ranges::any_of(Formula::names(formula), hasNone))
        return {};
    return Formula::value(formula, numberOf);
}

// Days since the date from which spreadsheets count.
static std::optional<double> dayIn(const QString &text)
{
    // Day 0 is 30 December 1899 because Excel counts a 29 February 1900 that never was. From 1
    // March 1900, day 61, the numbers agree; 2024-01-01 is 45292.
    const QDate date = QDate::fromString(text, "yyyy-MM-dd");
    return date.isValid() ? std::optional<double>(QDate(1899, 12, 30).daysTo(date)) : std::nullopt;
}

static QString cell(const QString &place, const QString &attributes, const QString &contents)
{
    // The attributes begin with a space or are empty. The contents are XML already, so text in
    // them must have been escaped by the caller.
    return "<c r=\"" + place + '"' + attributes + '>' + contents + "</c>";
}

static QString textCell(const QString &place, const QString &text, bool isBold)
{
    // The text stands in the cell itself, so the workbook needs no part for shared strings.
    // Without xml:space, spaces at its ends could get lost.
    return cell(
        place, QString(" t=\"inlineStr\"") + (isBold ? " s=\"1\"" : ""), "<is><t xml:space=\"preserve\">" + escaped(text) + "</t></is>");
}

static QString formulaCell(const QString &place, const QString &attributes, const QString &formula, std::optional<double> value)
{
    // The value is what a program can show before it calculates; without one, the cell has just
    // the formula.
    return cell(place, attributes, "<f>" + escaped(formula) + "</f>" + (value ? "<v>" + written(*value) + "</v>" : ""));
}

// With the signs of spreadsheets, and the cells of a row in place of names.
static QString formulaOf(const QString &formula, const QString &row, const QList<Column> &columns)
{
    static const QRegularExpression name("\\[([^\\]]+)\\]");
    QString written;
    qsizetype copied = 0;
    for (auto found = name.globalMatch(formula); found.hasNext();) {
        const QRegularExpressionMatch match = found.next();
        const auto column = std::ranges::find(columns, Text::trimmedOfSpaces(match.captured(1)), &Column::name);
        // Copies what stands between the names and puts a cell for each name: in row 2, with Price
        // and Count as columns B and C, "[Price] × [Count]" becomes "B2 × C2".
        written += formula.mid(copied, match.capturedStart() - copied) + letters(column - columns.begin()) + row;
        copied = match.capturedEnd();
    }
    written += formula.mid(copied);
    // The signs change last, when the names are gone: a column may have × in its name, and would
    // not be found by another.
    return written.replace(u'×', '*').replace(u'÷', '/');
}

static std::optional<double> exactly(qsizetype column, const QStringList &row, const QList<Column> &columns)
{
    try {
        return Workbook::workedOut(column, row, columns);
    } catch (const Formula::Problem &) {
        return {};
    }
}

// To how many decimals the values of a formula's column are rounded, as sums of money are; nothing when they aren't.
static std::optional<qsizetype> decimalsOf(qsizetype column, const QList<QStringList> &rows, const QList<Column> &columns)
{
    // Two decimals at least, and more when a given value has more: "3.333" makes it 3 for the
    // whole column.
    qsizetype decimals = 2;
    bool isRounded = false;
    for (const QStringList &row : rows)
        if (const std::optional<double> exact = exactly(column, row, columns)) {
            const QString given = Text::trimmedOfSpaces(row[column]);
            // With an exponent, the digits after the point don't tell the decimals, so the column
            // counts as not rounded.
            if (given.contains('e', Qt::CaseInsensitive))
                return {};
            decimals = std::max(decimals, given.section('.', 1).size());
            // Doubles often differ in their last digits, so only a difference above a billionth of
            // the exact value counts: 3.33 for 10 / 3 is rounded, 0.3 for 0.1 + 0.2 isn't. One
            // such row is enough for the column.
            isRounded = isRounded || std::abs(given.toDouble() - *exact) > std::abs(*exact) * 1e-9;
        }
    return isRounded ? std::optional(decimals) : std::nullopt;
}

// The cells of a row that a formula needs, while some of them are still empty: what is filled in later is worked out then. Nothing for a
// row that has them all, and for a formula that no numbers would make right.
static QStringList awaited(qsizetype at, const QStringList &cells, const QString &row, const QList<Column> &columns)
{
    QStringList needed;
    bool isMissing = false;
    try {
        // The formula is tried with made-up numbers, just to learn which cells it asks for. Days
        // and unknown names get no number.
        Formula::value(columns[at].formula, [&](const QString &name) -> std::optional<double> {
            const auto column = std::ranges::find(columns, name, &Column::name);
            if (column == columns.end() || column->type == "date")
                return {};
            const qsizetype other = column - columns.begin();
            needed.append(letters(other) + row);
            isMissing = isMissing || Text::trimmedOfSpaces(cells.value(other)).isEmpty();
            // Each column has a number of its own, so that a divisor such as [A] - [B] doesn't
            // become 0 either: for the first two columns it is 1.5 - 2.5 = -1.
            return other + 1.5; // any number but 0
        });
    } catch (const Formula::Problem &) {
        return {};
    }
    needed.removeDuplicates();
    return isMissing ? needed : QStringList();
}

// `decimals`: to how many the formula rounds, so that the spreadsheet shows the values that were given, and totals of these.
static QString cellOf(
    qsizetype at, const QStringList &cells, const QString &row, const QList<Column> &columns, std::optional<qsizetype> decimals)
{
    const Column &column = columns[at];
    const QString text = Text::trimmedOfSpaces(cells.value(at)), place = letters(at) + row;
    // Other columns keep text that looks like a number as it is, so "007" doesn't turn into 7.
    const std::optional<double> number = column.type == "number" || !column.formula.isEmpty() ? Workbook::number(text) : std::nullopt;
    const auto formula = [&] {
        const QString exact = formulaOf(column.formula, row, columns);
        return decimals ? QString("ROUND(%1,%2)").arg(exact).arg(*decimals) : exact;
    };
    // The formula comes with the number that was given, not the one worked out here; where values
    // are rounded, ROUND leads to the same.
    if (exactly(at, cells, columns))
        return formulaCell(place, "", formula(), number);
    if (text.isEmpty()) {
        const QStringList needed = column.formula.isEmpty() ? QStringList() : awaited(at, cells, row, columns);
        // With B2 and C2 awaited, the cell stays blank while COUNT finds fewer than 2 numbers in
        // them, and shows the formula's result after that. The third place is left open here, and
        // filled only when cells are awaited.
        const QString whenFilled = QString("IF(COUNT(%1)<%2,\"\",%3)").arg(needed.join(',')).arg(needed.size());
        return needed.isEmpty() ? QString() : formulaCell(place, " t=\"str\"", whenFilled.arg(formula()), {});
    }
    // A column with a formula gets here too, when the formula can't be worked out for this row:
    // the given number then stays as a plain one.
    if (number)
        return cell(place, "", "<v>" + written(*number) + "</v>");
    // What is neither a number nor a valid day, such as "n/a" in a column of dates, goes on to the
    // text cell below.
    if (const auto day = column.type == "date" ? dayIn(text) : std::nullopt)
        return cell(place, " s=\"2\"", "<v>" + written(*day) + "</v>");
    return textCell(place, text, false);
}

static QString rowOf(const QString &number, const QString &cells)
{
    return "<row r=\"" + number + "\">" + cells + "</row>";
}

static qsizetype labelColumn(qsizetype column)
{
    // The label stands to the left of its total. The first column has nothing there, so its label
    // goes to the right.
    return column == 0 ? 1 : column - 1;
}

// Days are no numbers, though a spreadsheet counts with them: a total of these has no formula.
static QString totalRow(const Total &total, qsizetype column, bool isOfDays, const QString &row, qsizetype lastRow)
{
    static const QMap<QString, QString> functions{{"average", "AVERAGE"}, {"min", "MIN"}, {"max", "MAX"}, {"count", "COUNT"}};
    // For the third column with data down to row 4, this is SUM(C2:C4), with the label in column
    // B. A function that the table lacks is taken for a sum.
    const QString place = letters(column),
                  formula = functions.value(total.function.toLower(), "SUM") + '(' + place + "2:" + place + QString::number(lastRow) + ')',
                  label = textCell(letters(labelColumn(column)) + row, total.label, true),
                  sum = !isOfDays ? formulaCell(place + row, " s=\"1\"", formula, total.value)
        : total.value             ? cell(place + row, " s=\"1\"", "<v>" + written(*total.value) + "</v>")
                                  : QString();
    // Cells have to stand in the order of their columns, and for the first column the label comes
    // after the total.
    return rowOf(row, column == 0 ? sum + label : label + sum);
}

// So that names stay readable beside a number, without one long text making the others hard to find.
static QList<qsizetype> widthsOf(const QList<Column> &columns, const QList<QStringList> &rows, const QList<Total> &totals)
{
    QList<qsizetype> widths;
    for (const Column &column : columns)
        widths.append(std::max<qsizetype>(Text::count(column.name) + 6, 10));
    const auto widen = [&](qsizetype column, const QString &text) {
        // A row may have more cells than there are columns, and the label of a table's only column
        // goes to column B, for which there is no width.
        if (column < widths.size())
            widths[column] = std::max(widths[column], Text::count(text) + 2);
    };
    for (const QStringList &row : rows)
        for (qsizetype column = 0; column < row.size(); ++column)
            widen(column, row[column]);
    for (const Total &total : totals)
        if (const auto column = std::ranges::find(columns, total.column, &Column::name); column != columns.end())
            widen(labelColumn(column - columns.begin()), total.label);
    for (qsizetype &width : widths)
        width = std::min<qsizetype>(width, 48);
    return widths;
}

static QString sheet(QList<Column> columns, const QList<QStringList> &rows, const QList<Total> &totals)
{
    // Collects the columns that a total or a formula counts with. They become number columns,
    // whatever type they came with, except for dates. This happens in the copy of the columns, and
    // before cells are made, since cellOf() goes by the type.
    QStringList counted;
    for (const Total &total : totals)
        counted.append(total.column);
    for (const Column &column : columns)
        counted += Formula::names(column.formula);
    for (Column &column : columns) // a spreadsheet passes over numbers that are kept as text
        if (column.type != "date" && counted.contains(column.name))
            column.type = "number";
    const QList<qsizetype> widest = widthsOf(columns, rows, totals);
    QString widths, header, data;
    QList<std::optional<qsizetype>> decimals;
    for (qsizetype at = 0; at < columns.size(); ++at) {
        // Settled for the whole column before its first cell is made, as a rounded value in any
        // row makes all formulas of the column round.
        decimals.append(decimalsOf(at, rows, columns));
        widths += QString("<col min=\"%1\" max=\"%1\" width=\"%2\" customWidth=\"1\"/>").arg(at + 1).arg(widest[at]);
        header += textCell(letters(at) + '1', columns[at].name, true);
    }
    for (qsizetype at = 0; at < rows.size(); ++at) {
        const QString row = QString::number(at + 2);
        QString cells;
        for (qsizetype column = 0; column < columns.size(); ++column)
            cells += cellOf(column, rows[at], row, columns, decimals[column]);
        data += rowOf(row, cells);
    }
    // Without rows, the range of a total would run from row 2 back to row 1. With 3 rows, the data
    // ends in row 4, row 5 stays empty and the first total stands in row 6. A total whose column
    // isn't found leaves its row out.
    for (qsizetype at = 0; at < totals.size() && !rows.isEmpty(); ++at)
        if (const auto column = std::ranges::find(columns, totals[at].column, &Column::name); column != columns.end())
            data += totalRow(
                totals[at], column - columns.begin(), column->type == "date", QString::number(rows.size() + 3 + at), rows.size() + 1);
    return "<worksheet " + mainNamespace +
        "><sheetViews><sheetView workbookViewId=\"0\"><pane ySplit=\"1\" topLeftCell=\"A2\" state=\"frozen\"/></sheetView></sheetViews>"
        "<cols>" +
        widths + "</cols><sheetData>" + rowOf("1", header) + data + "</sheetData></worksheet>";
}

// The first format is any cell's, the second bold, the third a date's.
static QString styles()
{
    // The text for the font is only the end of an element, so that the bold font can put its sign
    // in front of the same size and name.
    const QString font = "<sz val=\"12\"/><name val=\"Calibri\"/></font>", none = " fillId=\"0\" borderId=\"0\"";
    return "<styleSheet " + mainNamespace +
        "><numFmts count=\"1\"><numFmt numFmtId=\"164\" formatCode=\"yyyy\\-mm\\-dd\"/></numFmts><fonts count=\"2\"><font>" + font +
        "<font><b/>" + font +
        "</fonts><fills count=\"2\"><fill><patternFill patternType=\"none\"/></fill><fill><patternFill patternType=\"gray125\"/></fill>"
        "</fills><borders count=\"1\"><border><left/><right/><top/><bottom/><diagonal/></border></borders><cellStyleXfs count=\"1\">"
        "<xf numFmtId=\"0\" fontId=\"0\"" +
        none + "/></cellStyleXfs><cellXfs count=\"3\"><xf numFmtId=\"0\" fontId=\"0\"" + none +
        " xfId=\"0\"/><xf numFmtId=\"0\" fontId=\"1\"" + none + " xfId=\"0\" applyFont=\"1\"/><xf numFmtId=\"164\" fontId=\"0\"" + none +
        " xfId=\"0\" applyNumberFormat=\"1\"/></cellXfs><cellStyles count=\"1\"><cellStyle name=\"Normal\" xfId=\"0\" "
        "builtinId=\"0\"/></cellStyles></styleSheet>";
}

void Workbook::write(
    const QList<Column> &columns, const QList<QStringList> &rows, const QList<Total> &totals, const QString &title, const QString &file)
{
    static const QRegularExpression forbidden(R"([\[\]:*?/\\])"), forbiddenAtEnds("^'+|'+$");
    const QString excel = "officedocument.spreadsheetml.";
    QString name = QString(title).remove(forbidden);
    // Cuts by whole letters until the UTF-16 length fits. For 20 letters of two units each,
    // nothing is cut until most is 15, which leaves 30 units.
    for (qsizetype most = 31; name.size() > 31; --most) // letters may be longer than one: Excel counts UTF-16
        name = Text::first(name, most);
    // Only after the cut, which may leave an apostrophe at the end that stood in the middle
    // before.
    name.remove(forbiddenAtEnds);
    // The name is escaped here and not earlier, so that the cut can't split an escaped sign; one
    // with nothing left becomes "Sheet1". fullCalcOnLoad has the formulas calculated on opening,
    // also those written without a value.
    OfficeParts::write(
        {
            {"[Content_Types].xml",
                OfficeParts::contentTypes({{"xl/workbook.xml", excel + "sheet.main"}, {"xl/worksheets/sheet1.xml", excel + "worksheet"},
                    {"xl/styles.xml", excel + "styles"}})},
            {"_rels/.rels", OfficeParts::relations({{"officeDocument", "xl/workbook.xml"}})},
            {"xl/workbook.xml",
                "<workbook " + mainNamespace + " xmlns:r=\"" + OfficeParts::officeRelations + "\"><sheets><sheet name=\"" +
                    (name.isEmpty() ? "Sheet1" : escaped(name)) +
                    "\" sheetId=\"1\" r:id=\"rId1\"/></sheets><calcPr fullCalcOnLoad=\"1\"/></workbook>"},
            {"xl/_rels/workbook.xml.rels", OfficeParts::relations({{"worksheet", "worksheets/sheet1.xml"}, {"styles", "styles.xml"}})},
            {"xl/styles.xml", styles()},
            {"xl/worksheets/sheet1.xml", sheet(columns, rows, totals)},
        },
        file);
}
