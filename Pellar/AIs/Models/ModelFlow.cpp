#include "AIs/Models/ModelFlow.h"

#include "Platform/Text.h"

#include <QMap>
#include <QRegularExpression>

static QStringList ordered(const QStringList &kinds)
{
    QStringList left;
    for (const QString &kind : kinds)
        left.append(kind.toLower());
    left.removeAll({});
    left.removeDuplicates();
    left.sort();
    QStringList ordered;
    for (const QString known : {"text", "image", "pdf", "audio", "video"})
        if (left.removeOne(known))
            ordered.append(known);
    return ordered + left;
}

ModelFlow ModelFlow::of(const QStringList &inputs, const QStringList &outputs)
{
    return {ordered(inputs), ordered(outputs)};
}

static QString said(QStringList kinds)
{
    kinds.replaceInStrings(QRegularExpression("^pdf$"), "PDF");
    return Text::andList(kinds);
}

QString ModelFlow::words() const
{
    if (inputs.isEmpty() && !outputs.isEmpty())
        return "Gives " + said(outputs);
    return "Takes " + said(inputs) + Text::following("; gives ", said(outputs));
}

QString ModelFlow::symbol(const QString &kind)
{
    static const QMap<QString, QString> symbols{
        {"text", "text.alignleft"}, {"image", "photo"}, {"pdf", "doc.richtext"}, {"audio", "waveform"}, {"video", "film"}};
    return symbols.value(kind, "doc");
}
