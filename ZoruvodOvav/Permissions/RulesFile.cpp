#include "Permissions/RulesFile.h"

#include "Formats/PathPattern.h"
#include "Platform/DataFolder.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Gate.h"
#include "Platform/Json.h"
#include "Platform/ThisProgram.h"

#include <QDir>
#include <QRegularExpression>

static constexpr std::pair<const char *, QStringList RulesFile::*> lists[] = {
    {"allow", &RulesFile::allow},
    {"ask", &RulesFile::ask},
    {"askFirst", &RulesFile::askFirst},
    {"deny", &RulesFile::deny},
    {"userOnly", &RulesFile::userOnly},
    {"deletes", &RulesFile::deletes},
    {"folders", &RulesFile::folders},
};

static RulesFile understood(const QByteArray &text)
{
    const std::optional<Json> object = JsonText::read(text);
    if (!object || !object->is_object())
        throw Failure("It isn't a JSON object.");
    RulesFile file;
    if (JsonObject::member(*object, "mode")) {
        file.mode = valueNamed<PermissionMode>(JsonObject::text(*object, "mode").value_or(""));
        if (!file.mode)
            throw Failure("Its “mode” isn't one.");
    }
    for (const auto &[name, list] : lists) {
        if (!JsonObject::member(*object, name))
            continue;
        const std::optional<QStringList> texts = JsonObject::texts(*object, name);
        if (!texts)
            throw Failure(QString("Its “%1” isn't a list of texts.").arg(name));
        file.*list = *texts;
    }
    return file;
}

RulesFile RulesFile::read(const QString &path)
{
    try {
        const std::optional<QByteArray> text = Files::read(path);
        return text ? understood(*text) : RulesFile();
    } catch (const Failure &failure) {
        throw Failure("Couldn't read " + path + ": " + failure.message());
    }
}

void RulesFile::change(const QString &path, const std::function<void(RulesFile &)> &change)
{
    static SerialGate gate;
    gate.run([&] {
        RulesFile file = read(path);
        change(file);
        Json object = Json::object();
        if (file.mode)
            object["mode"] = nameOf(*file.mode);
        for (const auto &[name, list] : lists)
            object[name] = file.*list;
        Files::makeFolder(path.section('/', 0, -2));
        Files::write(path, JsonText::pretty(object));
    });
}

QStringList RulesFile::resolved(const QStringList &folders)
{
    QStringList paths;
    for (const QString &folder : folders)
        paths.append(PathPattern::resolved(folder, QDir::homePath()));
    return paths;
}

using Places = QMap<QString, QStringList>;

// "{data}" is a place that only the running program knows. A rule with "{folder}" stands for one rule for each work folder.
static QStringList filled(const QString &rule, const Places &places)
{
    static const QRegularExpression place("\\{(\\w*)\\}");
    const QRegularExpressionMatch found = place.match(rule);
    if (!found.hasMatch())
        return {rule};
    if (!places.contains(found.captured(1)))
        throw Failure("A built-in rule names a place that isn't known: " + rule);
    QStringList rules;
    for (const QString &path : places[found.captured(1)])
        for (const QString &rest : filled(rule.mid(found.capturedEnd()), places))
            rules.append(rule.left(found.capturedStart()) + path + rest);
    return rules;
}

RulesFile RulesFile::builtIn(const Workspace &workspace, const QStringList &folders)
{
    const QString path = ThisProgram::resource("config/permissions.json");
    if (!QFileInfo::exists(path)) // without them, much would be allowed that they hold back
        throw Failure("Couldn't read " + path + ": It isn't there.");
    RulesFile file = read(path);
    const Places places{
        {"workspace", resolved({workspace.folder})},
        {"data", resolved({DataFolder::path()})},
        {"web", resolved({ThisProgram::webFolder()})},
        {"folder", resolved(file.folders + folders)},
    };
    for (const auto &[name, list] : lists) {
        QStringList rules;
        for (const QString &rule : file.*list)
            rules += filled(rule, places);
        file.*list = rules;
    }
    return file;
}
