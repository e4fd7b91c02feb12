#include "Formats/DecodedText.h"

#include <QHash>
#include <QStringDecoder>
#include <algorithm>

// Browsers take the larger encoding that has all of the smaller one: whoever names that often means the other.
static QByteArray meantBy(const QByteArray &encoding)
{
    static const QHash<QByteArray, QByteArray> larger{{"ISO-8859-1", "windows-1252"}, {"US-ASCII", "windows-1252"},
        {"ISO-8859-9", "windows-1254"}, {"EUC-KR", "windows-949"}, {"GB2312", "GB18030"}, {"GBK", "GB18030"}};
    const QByteArray known = QStringDecoder(encoding.constData()).name();
    return larger.value(known, known);
}

QString decodedText(const QByteArray &bytes, const QByteArray &encoding)
{
    const std::optional<QStringConverter::Encoding> marked = QStringConverter::encodingForData(bytes);
    if (const QByteArray meant = meantBy(encoding); !marked && !meant.isEmpty() && meant != "UTF-8")
        return QStringDecoder(meant.constData())(bytes);
    QStringDecoder decoder(marked.value_or(QStringConverter::Utf8));
    const QString text = decoder(bytes);
    if (!decoder.hasError())
        return text;
    // One broken letter doesn't make another encoding of it.
    const qsizetype broken = text.count(QChar::ReplacementCharacter);
    const qsizetype others = std::ranges::count_if(text, [](QChar letter) { return letter > QChar(0x7f); }) - broken;
    return broken > others ? QString(QStringDecoder("windows-1252")(bytes)) : text;
}
