#include "Staff/Typed.h"

#include "Records/Agent.h"

#include <QRegularExpression>

QString Typed::line(const QString &text)
{
    static const QRegularExpression lineEnd("[\\n\\v\\f\\r\\x{85}\\x{2028}\\x{2029}]+");
    return text.split(lineEnd, Qt::SkipEmptyParts).join(' ');
}

QString Typed::handle(const QString &text)
{
    static const QRegularExpression space("\\s", QRegularExpression::UseUnicodePropertiesOption), other("[^a-z0-9-]");
    return text.toLower().replace(space, "-").remove(other);
}

QString Typed::freeHandle(const QString &name, const QStringList &taken, const QString &otherwise)
{
    const QString made = Agents::handle(name), base = made.isEmpty() ? otherwise : made;
    QString free = base;
    for (int number = 2; taken.contains(free); ++number)
        free = base.left(28) + '-' + QString::number(number);
    return free;
}
