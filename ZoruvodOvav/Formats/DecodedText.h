#pragma once

#include <QStringDecoder>

// A text that any program may have written, or the beginning of one: as its byte order mark says, else as UTF-8, else as Latin-1.
inline QString decodedText(const QByteArray &bytes)
{
    QStringDecoder decoder(QStringConverter::encodingForData(bytes).value_or(QStringConverter::Utf8));
    const QString text = decoder(bytes);
    return decoder.hasError() ? QString::fromLatin1(bytes) : text;
}
