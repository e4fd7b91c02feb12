#pragma once

#include "Platform/Failure.h"

#include <QStringList>
#include <functional>
#include <optional>

// Small sums with numbers and names in square brackets: "[price] * 2 - 1".
namespace Formula {

// A phrase without a full stop, to stand behind the words that say which formula it is about.
class Problem : public Failure {
public:
    using Failure::Failure;
};

using Lookup = std::function<std::optional<double>(const QString &name)>;

// Throws a `Problem` for what can't be worked out.
double value(const QString &formula, const Lookup &numberOf);

// The names in a formula, as often as they are written.
QStringList names(const QString &formula);

}
