#include "PellarUpdater/AppBundle.h"

#include "PellarUpdater/WholeNumber.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"

#include <QFileInfo>
#include <QMap>
#include <QXmlStreamReader>

std::optional<AppBundle> AppBundle::around(const QString &program)
{
    const AppBundle bundle{program.section('/', 0, -4)};
    return bundle.path.endsWith(".app") && bundle.executable() == program ? std::optional(bundle) : std::nullopt;
}

std::optional<qint64> AppBundle::Info::build() const
{
    return buildString ? wholeNumber(*buildString) : std::nullopt;
}

AppBundle::Info AppBundle::readInfo() const
{
    QXmlStreamReader xml(Files::existing(infoPlist()));
    const bool isTable = xml.readNextStartElement() && xml.name() == u"plist" && xml.readNextStartElement() && xml.name() == u"dict";
    QMap<QString, QString> texts;
    QString key;
    while (isTable && xml.readNextStartElement()) {
        if (xml.name() == u"key")
            key = xml.readElementText();
        else if (xml.name() == u"string")
            texts[key] = xml.readElementText();
        else
            xml.skipCurrentElement();
    }
    if (!isTable || xml.hasError())
        throw Failure(QFileInfo(path).fileName() + " has an Info.plist that can't be read.");
    const auto text = [&texts](const char *name) { return texts.contains(name) ? std::optional(texts[name]) : std::nullopt; };
    return {
        .identifier = text("CFBundleIdentifier"), .version = text("CFBundleShortVersionString"), .buildString = text("CFBundleVersion")};
}
