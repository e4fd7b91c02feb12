#include "Records/RecordFile.h"

#include "Platform/FileCache.h"
#include "Platform/Json.h"
#include "Records/Agent.h"

#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>

std::optional<Frontmatter> RecordFile::read(const QString &file)
{
    static FileCache<std::optional<Frontmatter>> known; // whatever is shown or done asks for all agents, teams and projects
    try {
        return known.value(file, [&file] { return Frontmatter::read(Files::existingText(file)); });
    } catch (const Failure &) {
        return {};
    }
}

QStringList RecordFile::lines(const Frontmatter &record, const QString &key)
{
    const Frontmatter::Value value = record.fields.value(key);
    if (const auto *list = std::get_if<QStringList>(&value))
        return *list;
    const QString text = record.text(key);
    return text.isEmpty() ? QStringList() : QStringList(text);
}

QStringList RecordFile::hint(const QStringList &lines)
{
    return {"", "<!--", lines.join('\n').replace("-->", "-- >"), "-->", ""}; // a name in it mustn't end it
}

void RecordFile::setAside(const QString &file)
{
    const QString folder = file.section('/', 0, -2), name = file.section('/', -1);
    QFile old(file);
    if (!old.rename(folder + '/' + Files::freeName(folder, QString(name).replace(".md", " unreadable.md"))))
        throw Failure(QString("“%1” can't be understood, and couldn't be renamed: %2.").arg(name, old.errorString()));
}

Json RecordFile::json(const QString &file)
{
    const std::optional<QString> text = Files::textIfReadable(file);
    return text ? JsonText::read(text->toUtf8()).value_or(Json()) : Json();
}

QString RecordFile::withoutComments(const QString &body)
{
    static const QRegularExpression comment("<!--.*?-->", QRegularExpression::DotMatchesEverythingOption);
    return QString(body).remove(comment).trimmed();
}

QStringList RecordFile::folders(const QString &folder, const QString &file)
{
    QStringList folders;
    for (const QString &name : QDir(folder).entryList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name))
        if (const QString path = folder + '/' + name; QFileInfo::exists(path + '/' + file))
            folders.append(path);
    return folders;
}

std::optional<RecordFile::Births> RecordFile::births(const QString &folder)
{
    if (!QFileInfo(folder).isReadable())
        return {};
    Births births;
    for (const QFileInfo &record : QDir(folder).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot))
        births[record.fileName()] = record.birthTime();
    return births;
}

QString RecordFile::handleFor(const QString &name, const QString &otherwise, const QStringList &taken)
{
    static const QRegularExpression sign("[\\p{L}\\p{N}]");
    QString handle = Agents::handle(name);
    if (!handle.isEmpty() || !name.contains(sign))
        return handle;
    handle = otherwise;
    for (int number = 2; taken.contains(handle); ++number)
        handle = otherwise + '-' + QString::number(number);
    return handle;
}

QString RecordFile::newFolder(const QString &handle, const QString &folder)
{
    Files::makeFolder(folder);
    for (int number = 1;; ++number) {
        const QString path = folder + '/' + handle + (number > 1 ? '-' + QString::number(number) : QString());
        if (QDir().mkdir(path))
            return path;
        if (const QString reason = qt_error_string(); !QFileInfo::exists(path))
            throw Failure(QString("“%1” couldn't be made: %2.").arg(QFileInfo(path).fileName(), reason));
    }
}

QString RecordFile::handleIn(const QString &text)
{
    static const QRegularExpression marks("^@+");
    return QString(text).remove(marks).toLower();
}
