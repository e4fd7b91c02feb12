#pragma once

#include <QStringList>
#include <optional>

// One table as a spreadsheet.
namespace Workbook {

struct Column {
    QString name;
    QString type = "text"; // or "number", "date"
    QString formula{}; // other columns' names in square brackets stand for their cells in the same row
};

// A cell as a number; nothing for one that has none, or anything beside it.
std::optional<double> number(const QString &cell);

// What a column's formula comes to in a row. Nothing where it has nothing to say: the column's own cell, or one that it names, is no
// number. Throws a `Formula::Problem`.
std::optional<double> workedOut(qsizetype column, const QStringList &row, const QList<Column> &columns);

// A row below the others that sums a column up.
struct Total {
    QString label;
    QString column; // its name
    QString function = "sum"; // "average", "min", "max", "count"
    std::optional<double> value{}; // shown until the formula is worked out
};

// The file takes the place of an old one when it is whole. What doesn't read as its column's type stays a text, and a formula stands only
// in cells for which it is worked out.
void write(
    const QList<Column> &columns, const QList<QStringList> &rows, const QList<Total> &totals, const QString &title, const QString &file);

}
