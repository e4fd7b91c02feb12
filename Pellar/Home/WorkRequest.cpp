#include "Home/WorkRequest.h"

#include "Formats/Attachment.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Wait.h"

#include <QDir>

struct GivenCopy {
    QString file;
    QString path; // within the chat's folder
};

static QString freeName(const QString &name, const QList<GivenCopy> &taken)
{
    const QFileInfo file(name);
    const QString ending = file.suffix().isEmpty() ? QString() : '.' + file.suffix();
    QString free = name;
    const auto isTaken = [&](const GivenCopy &copy) { return QFileInfo(copy.file).fileName().compare(free, Qt::CaseInsensitive) == 0; };
    for (int number = 2; std::ranges::any_of(taken, isTaken); ++number)
        free = file.completeBaseName() + ' ' + QString::number(number) + ending;
    return free;
}

static QList<GivenCopy> bring(const QStringList &files, const QString &folder, const QDateTime &now)
{
    if (files.isEmpty())
        return {};
    const QString stamp = "attached/" + QLocale::c().toString(now, "yyyyMMdd-HHmmss");
    QString place = stamp;
    for (int number = 2; QFileInfo::exists(folder + '/' + place); ++number)
        place = stamp + '-' + QString::number(number);
    const QString own = folder + '/' + place;
    if (!QDir().mkpath(own))
        throw Failure(QString("“%1” couldn't be made: %2.").arg(own, qt_error_string()));
    QList<GivenCopy> copies;
    for (const QString &file : files) {
        throwIfCancelled();
        const QString name = freeName(QFileInfo(file).fileName(), copies);
        try {
            Files::copy(Files::resolved(file), own + '/' + name); // a link's file, not the link
        } catch (const Failure &) {
            QDir(own).removeRecursively();
            throw;
        }
        copies += {own + '/' + name, place + '/' + name};
    }
    return copies;
}

WorkRequest WorkRequest::of(
    const Capability &capability, const Capability::Answers &answers, const QStringList &files, const QString &folder, const QDateTime &now)
{
    constexpr qsizetype mostShown = 6;
    WorkRequest request;
    QStringList paths;
    for (const GivenCopy &copy : bring(files, folder, now)) {
        paths += copy.path;
        if (request.files.size() < mostShown && !copy.path.endsWith(".pdf", Qt::CaseInsensitive) && Attachment::canAttach(copy.file) &&
            !Attachment::refusal(copy.file))
            request.files += copy.file;
    }
    request.words = capability.request(answers, paths);
    return request;
}
