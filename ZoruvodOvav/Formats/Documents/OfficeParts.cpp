#include "Formats/Documents/OfficeParts.h"

#include "Formats/Archive.h"
#include "Formats/Documents/XMLEvents.h"
#include "Platform/Files.h"

#include <QDir>
#include <QDirIterator>
#include <QTemporaryDir>
#include <fcntl.h>
#include <sys/stat.h>

static const QString packages = "http://schemas.openxmlformats.org/package/2006/";

void OfficeParts::write(const QList<Part> &parts, const QString &file)
{
    const QTemporaryDir folder;
    for (const Part &part : parts) {
        const QString path = folder.filePath(part.path);
        Files::makeFolder(QFileInfo(path).path());
        Files::write(path,
            R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>)"
            "\n" +
                part.xml.toUtf8());
    }
    // The same document is the same file, whenever it is written.
    const timespec always[] = {{.tv_sec = 1'000'000'000, .tv_nsec = 0}, {.tv_sec = 1'000'000'000, .tv_nsec = 0}};
    QDirIterator items(folder.path(), QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
    while (items.hasNext())
        ::utimensat(AT_FDCWD, QFile::encodeName(items.next()).constData(), always, 0);
    Files::makeFolder(QFileInfo(file).path());
    Archive::zip(folder.path(), file);
}

QString OfficeParts::escaped(const QString &text)
{
    QString kept;
    for (const char32_t letter : text.toUcs4()) {
        const bool isControl = letter < 0x20 && letter != '\t' && letter != '\n' && letter != '\r';
        if (!isControl && !QChar::isSurrogate(letter) && letter != 0xfffe && letter != 0xffff)
            kept += QChar::fromUcs4(letter);
    }
    return kept.toHtmlEscaped();
}

QString OfficeParts::value(const QString &element, const QString &value)
{
    return '<' + element + " w:val=\"" + value + "\"/>";
}

QString OfficeParts::relations(const QList<Relation> &relations)
{
    QString xml = "<Relationships xmlns=\"" + packages + "relationships\">";
    for (qsizetype at = 0; at < relations.size(); ++at) {
        const Relation &relation = relations[at];
        xml += "<Relationship Id=\"rId" + QString::number(at + 1) + "\" Type=\"" +
            (relation.kind.contains('/') ? packages + relation.kind : officeRelations + '/' + relation.kind) + "\" Target=\"" +
            escaped(relation.target) + '"' + (relation.isAddress ? " TargetMode=\"External\"/>" : "/>");
    }
    return xml + "</Relationships>";
}

QString OfficeParts::contentTypes(const QList<std::pair<QString, QString>> &types)
{
    QString xml = "<Types xmlns=\"" + packages +
        "content-types\"><Default Extension=\"rels\" ContentType=\"application/vnd.openxmlformats-package.relationships+xml\"/>"
        "<Default Extension=\"xml\" ContentType=\"application/xml\"/>";
    for (const auto &[path, type] : types)
        xml += "<Override PartName=\"/" + path + "\" ContentType=\"application/vnd.openxmlformats-" + type + "+xml\"/>";
    return xml + "</Types>";
}

// As the parts are called: without a "/" at the beginning.
static QString cleaned(const QString &path)
{
    return QDir::cleanPath('/' + path).mid(1);
}

QString OfficeParts::relationsOf(const QString &part)
{
    const QFileInfo info('/' + part);
    return cleaned(info.path() + "/_rels/" + info.fileName() + ".rels");
}

QMap<QString, OfficeParts::Related> OfficeParts::related(const QMap<QString, QByteArray> &parts, const QString &part)
{
    QMap<QString, Related> related;
    const bool isWhole = readXML(parts.value(relationsOf(part)), [&](const XMLEvent &event) {
        const std::optional<QString> id = event.attribute(u"Id"), target = event.attribute(u"Target");
        if (event.starts(u"Relationship") && id && target)
            related[*id] = {event.attribute(u"Type").value_or("").section('/', -1),
                cleaned(target->startsWith('/') ? *target : QFileInfo('/' + part).path() + '/' + *target)};
    });
    return isWhole ? related : QMap<QString, Related>(); // better the usual names than half of these
}

QString OfficeParts::partOf(const QMap<QString, QByteArray> &parts, const QString &part, const QString &kind, const QString &usual)
{
    for (const Related &relation : related(parts, part))
        if (relation.kind == kind && parts.contains(relation.part))
            return relation.part;
    return usual;
}
