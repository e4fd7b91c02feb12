#include "Formats/Documents/XMLEvents.h"

#include "Platform/Wait.h"

std::optional<QString> XMLEvent::attribute(QStringView name) const
{
    for (const QXmlStreamAttribute &attribute : attributes)
        if (attribute.qualifiedName() == name)
            return attribute.value().toString();
    return {};
}

bool readXML(const QByteArray &xml, const std::function<void(const XMLEvent &)> &each)
{
    using Kind = XMLEvent::Kind;
    QXmlStreamReader reader(xml);
    reader.setNamespaceProcessing(false);
    const QXmlStreamAttributes none;
    for (int count = 0; !reader.atEnd(); ++count) {
        if (count % 10'000 == 0)
            throwIfCancelled();
        switch (reader.readNext()) {
        case QXmlStreamReader::StartElement:
            each({.kind = Kind::Start, .name = reader.qualifiedName(), .attributes = reader.attributes()});
            break;
        case QXmlStreamReader::EndElement:
            each({.kind = Kind::End, .name = reader.qualifiedName(), .attributes = none});
            break;
        case QXmlStreamReader::Characters:
            each({.kind = Kind::Text, .text = reader.text(), .attributes = none});
            break;
        default:
            break;
        }
    }
    return !reader.hasError();
}
