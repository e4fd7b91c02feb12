/*
 * Reads an SVG file once as a stream of XML events and gathers what checks ask about. Two depths
 * carry the state: that of the current element, and that of the outermost text element while one
 * is open. When the XML breaks off, what was gathered until then is kept beside the error.
 */
#include "Creations/Kinds/Shared/SVGContents.h"

#include <QXmlStreamReader>

static QString linkOf(const QXmlStreamAttributes &attributes)
{
    static const QString xlink = "http://www.w3.org/1999/xlink";
    // The plain href wins when both forms are present.
    return (attributes.hasAttribute("href") ? attributes.value("href") : attributes.value(xlink, "href")).toString();
}

SVGContents SVGContents::read(const QByteArray &file)
{
    SVGContents contents;
    QXmlStreamReader xml(file);
    int depth = 0, textDepth = 0; // of the outermost text that is being read
    while (!xml.atEnd()) {
        switch (xml.readNext()) {
        case QXmlStreamReader::StartElement: {
            ++depth;
            const auto name = xml.name();
            if (depth == 1) {
                contents.root = xml.qualifiedName().toString();
                contents.isDrawn = name == u"svg" && xml.namespaceUri() == u"http://www.w3.org/2000/svg";
                contents.hasViewBox = xml.attributes().hasAttribute("viewBox");
            }
            if (name == u"script" || name == u"foreignObject")
                contents.holdsOthers = true;
            else if (name == u"image")
                contents.pictures.append(linkOf(xml.attributes()));
            else if (name == u"text" && textDepth == 0) {
                textDepth = depth;
                contents.texts.append("");
            }
            break;
        }
        case QXmlStreamReader::Characters:
            if (textDepth > 0)
                contents.texts.last() += xml.text();
            break;
        case QXmlStreamReader::EndElement:
            // Compares before counting down, so the depth is that of the closing element. With a
            // text at 3 and a tspan at 4, the tspan's end changes nothing and the text's end
            // resets to 0.
            if (depth-- == textDepth)
                textDepth = 0;
            break;
        default:
            break;
        }
    }
    if (xml.hasError())
        contents.problem = QString("%1 (line %2)").arg(xml.errorString().trimmed()).arg(xml.lineNumber());
    return contents;
}
