#include "Home/QuickStart.h"

#include "Chat/Composer/Drafts.h"
#include "Formats/Attachment.h"
#include "Platform/DataFolder.h"
#include "Platform/Failure.h"
#include "Records/Blueprint.h"
#include "Shared/FormTexts.h"
#include "Tools/Tools.h"

#include <QDir>
#include <filesystem>

// What a start without a blueprint is done with.
static bool hasTool(const Capability &capability)
{
    static const QMap<QString, QString> tools{{"images", "generate_image"}, {"video", "generate_video"}, {"music", "generate_music"}};
    return Tools::tool(tools[capability.id]) != nullptr;
}

// What is written on pages that are there for every workspace is kept in the default one.
static Workspace everywhere()
{
    Workspace workspace;
    workspace.handle = Workspaces::defaultHandle;
    workspace.folder = DataFolder::path();
    return workspace;
}

void QuickStart::setPage(const QString &page)
{
    page_ = page;
    draft_ = Drafts::shared().of("page/" + page, everywhere());
    emit draftChanged();
}

QVariantMap QuickStart::kept(const QString &start)
{
    QVariantMap answers;
    for (const auto &[question, answer] : FormTexts::shared().of("QuickStart/" + start, everywhere()).asKeyValueRange())
        answers[question] = answer;
    return answers;
}

void QuickStart::keep(const QString &start, const QVariantMap &answers)
{
    FormTexts::Texts texts;
    for (const auto &[question, answer] : answers.asKeyValueRange())
        texts[question] = answer.toString();
    FormTexts::shared().keep("QuickStart/" + start, texts, everywhere());
}

void QuickStart::refresh()
{
    const auto find = [] {
        QStringList names;
        for (const Blueprint &blueprint : Blueprints::discover().blueprints)
            names += blueprint.name;
        QList<Capability> offered;
        for (const Capability &capability : Capability::all())
            if (capability.blueprint.isEmpty() ? hasTool(capability) : names.contains(capability.blueprint))
                offered += capability;
        return offered;
    };
    errands_.start(find, [this](std::future<QList<Capability>> found) { set_offered(found.get()); });
}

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
        const QString name = freeName(QFileInfo(file).fileName(), copies);
        std::error_code error;
        std::filesystem::copy(QFile::encodeName(file).toStdString(), QFile::encodeName(own + '/' + name).toStdString(),
            std::filesystem::copy_options::recursive, error);
        if (error) {
            QDir(own).removeRecursively();
            throw Failure(QFileInfo(file).fileName() + " couldn't be copied: " + QString::fromStdString(error.message()));
        }
        copies += {own + '/' + name, place + '/' + name};
    }
    return copies;
}

WorkRequest QuickStart::request(
    const Capability &capability, const QVariantMap &answers, const QStringList &files, const QString &folder, const QDateTime &now)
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

void QuickStart::prepare(
    const Capability &capability, const QVariantMap &answers, const QStringList &files, const QString &folder, Outcome *outcome)
{
    errands_.start([=] { return request(capability, answers, files, folder); }, Outcome::await<WorkRequest>(outcome));
}
