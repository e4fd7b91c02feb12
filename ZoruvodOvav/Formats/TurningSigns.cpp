#include "Formats/TurningSigns.h"

#include <QRegularExpression>

QString TurningSigns::named(QString text)
{
    static const QRegularExpression signs("[\\x{202A}-\\x{202E}\\x{2066}-\\x{2069}]");
    for (qsizetype at = text.indexOf(signs); at >= 0; at = text.indexOf(signs, at))
        text.replace(at, 1, "[U+" + QString::number(text[at].unicode(), 16).toUpper() + ']');
    return text;
}
