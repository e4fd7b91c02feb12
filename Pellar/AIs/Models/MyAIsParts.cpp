#include "AIs/Models/MyAIsParts.h"

#include <QStringList>

QSet<QString> MyAIsParts::shut(const QString &kept)
{
    const QStringList parts = kept.split(',', Qt::SkipEmptyParts);
    return {parts.begin(), parts.end()};
}

QString MyAIsParts::toggling(const QString &part, const QString &kept)
{
    QSet<QString> shut = MyAIsParts::shut(kept);
    if (!shut.remove(part))
        shut.insert(part);
    QStringList parts = shut.values();
    parts.sort();
    return parts.join(',');
}
