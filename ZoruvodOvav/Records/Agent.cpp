#include "Records/Agent.h"

#include "Platform/Text.h"

#include <QRegularExpression>

bool Agents::isValid(const QString &handle)
{
    static const QRegularExpression form(QRegularExpression::anchoredPattern("[a-z][a-z0-9]*(-[a-z0-9]+)*"));
    return handle.size() <= 32 && form.match(handle).hasMatch();
}

QString Agents::handle(const QString &name)
{
    static const QRegularExpression others("[^a-z0-9]+"), start("^[^a-z]+");
    QStringList words = Text::withoutAccents(name.toLower()).split(others, Qt::SkipEmptyParts);
    return words.join('-').remove(start).left(32);
}
