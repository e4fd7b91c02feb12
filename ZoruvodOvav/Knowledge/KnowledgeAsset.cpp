#include "Knowledge/KnowledgeAsset.h"

#include <QRegularExpression>

std::optional<QString> Knowledge::problemWithSVG(const QByteArray &drawing)
{
    static const QRegularExpression active(
        R"(<\s*([\w.-]+:)?(script|foreignObject)\b|\son[a-z]+\s*=|javascript:)", QRegularExpression::CaseInsensitiveOption);
    const QString text = QString::fromUtf8(drawing);
    if (!text.contains("<svg"))
        return "It isn't an SVG.";
    if (active.match(text).hasMatch())
        return "An SVG kept in a bundle is shapes, pictures and text only: this one has a script, an event handler or a foreignObject in "
               "it.";
    return {};
}
