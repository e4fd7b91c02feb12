#pragma once

#include <QRegularExpression>
#include <optional>

// A whole number as text: digits, perhaps with a sign in front, and nothing else.
inline std::optional<qint64> wholeNumber(const QString &text)
{
    static const QRegularExpression form(QRegularExpression::anchoredPattern("[+-]?[0-9]+"));
    bool isNumber = false;
    const qint64 value = text.toLongLong(&isNumber);
    return isNumber && form.match(text).hasMatch() ? std::optional(value) : std::nullopt;
}
