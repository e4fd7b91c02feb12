#pragma once

#include <QString>

// What changed between two texts, line by line.
namespace Diff {

// The changed lines, each with its mark and number, and `context` unchanged lines around them. Empty for equal texts.
QString text(const QString &before, const QString &after, qsizetype context, qsizetype limit);

struct Counts {
    qsizetype added = 0;
    qsizetype removed = 0;
    bool operator==(const Counts &) const = default;
};
Counts counts(const QString &before, const QString &after);

}
