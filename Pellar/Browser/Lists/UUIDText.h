#pragma once

#include <QUuid>

// UUIDs as the browser's files have them.
namespace UUIDText {

inline QString written(const QUuid &id)
{
    return id.toString(QUuid::WithoutBraces).toUpper();
}

inline QString made()
{
    return written(QUuid::createUuid());
}

// Empty when the text is none.
inline QString read(const QString &text)
{
    const QUuid id = QUuid::fromString(text);
    return id.isNull() ? QString() : written(id);
}

}
