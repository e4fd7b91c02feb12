#include "Creations/Kinds/Connectors/ConnectorKit.h"

#include "Connectors/Connectors.h"
#include "Connectors/MCP/MCP.h"
#include "Connectors/MCP/MCPServer.h"
#include "Creations/Kinds/Shared/PythonBuild.h"
#include "Creations/Kinds/Shared/SharedChecks.h"
#include "Formats/Archive.h"
#include "Formats/PathPattern.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Platform/Text.h"

#include <QDir>
#include <QRegularExpression>
#include <QScopeGuard>
#include <QTemporaryDir>

using ExtensionKit::Extension;
using SharedChecks::text, SharedChecks::items;

static const QString server = "Server"; // the folder of its sources, and the program that is made of them

QStringList ConnectorKit::connector(const StageCheck &check, const Creation &creation)
{
    const QString &file = check.paths.first();
    return designProblems(StageChecks::object(file, creation.folder), file);
}

QStringList ConnectorKit::serves(const StageCheck &check, const Creation &creation)
{
    const QString &file = check.paths.first();
    return servedProblems(StageChecks::object(file, creation.folder), file, creation.folder);
}

static bool isWhole(const QString &text, const char *pattern)
{
    return QRegularExpression(QRegularExpression::anchoredPattern(pattern)).match(text).hasMatch();
}

static QStringList nameProblems(const QString &name, const QString &file)
{
    if (!isWhole(name, "[a-z][a-z0-9-]*"))
        return {file +
            " needs a “name”: the connector's, as models and rules will write it, in lowercase letters, numbers and hyphens (weather, "
            "issue-tracker)."};
    for (const Connector &connector : Connectors::builtIn())
        if (connector.name == name)
            return {file + ": “" + name + "” is taken by a connector the harness has built in: give the connector a name of its own."};
    if (name == "connector")
        return {file + ": “connector” is taken (it's the placeholder's): give the connector a name of its own."};
    return {};
}

static QStringList secretsOf(const Json &design)
{
    QStringList names;
    for (const Json &secret : items(design, "secrets"))
        if (const QString name = text(secret, "name"); !name.isEmpty())
            names.append(name);
    return names;
}

static QStringList inputNames(const Json &tool, bool requiredOnly = false)
{
    QStringList names;
    for (const Json &input : items(tool, "input"))
        if (!requiredOnly || JsonObject::boolean(input, "required").value_or(true))
            names.append(text(input, "name"));
    names.sort();
    return names;
}

static QStringList tryProblems(const Json &tool, const QString &place)
{
    const Json *given = JsonObject::member(tool, "try");
    if (!given || !given->is_object())
        return JsonObject::boolean(tool, "changes") == false
            ? QStringList{place +
                  " only reads, so it needs a “try”: an input the harness can call it with to see that it works ({} if it takes "
                  "nothing)."}
            : QStringList();
    QStringList others, missing = inputNames(tool, true), problems;
    for (const auto &[key, value] : given->items()) {
        const QString name = QString::fromStdString(key);
        missing.removeAll(name);
        if (!inputNames(tool).contains(name))
            others.append(name);
    }
    others.sort();
    if (!others.isEmpty())
        problems.append(
            place + "'s “try” gives " + others.join(", ") + ", which " + (others.size() == 1 ? "isn't" : "aren't") + " in its input.");
    if (!missing.isEmpty())
        problems.append(place + "'s “try” leaves out " + missing.join(", ") + ", which its input requires.");
    return problems;
}

static QStringList toolProblems(const Json &tool, const QString &file, const QString &label)
{
    static const QStringList kinds{"string", "integer", "number", "boolean", "strings"};
    const QString place = file + ": " + label;
    QStringList problems;
    if (Text::count(text(tool, "description")) < 20)
        problems.append(place + " needs a “description”: when to use it and what comes back, in a sentence or two.");
    if (!JsonObject::boolean(tool, "changes"))
        problems.append(place + " needs “changes”: true if it creates, edits, sends or deletes anything, false if it only reads.");
    for (const Json &input : items(tool, "input"))
        if (const QString name = text(input, "name");
            name.isEmpty() || !kinds.contains(text(input, "type")) || text(input, "about").isEmpty())
            problems.append(place + "'s input “" + (name.isEmpty() ? "?" : name) + "” needs a “name”, a “type” (" + kinds.join(", ") +
                ") and “about”.");
    return problems + tryProblems(tool, place);
}

QStringList ConnectorKit::designProblems(const Json &design, const QString &file)
{
    QStringList problems = nameProblems(text(design, "name"), file);
    if (Text::count(text(design, "description")) < 20)
        problems.append(file + " needs a “description”: a sentence on when a model should use the connector (“Use for …”).");
    for (int number = 1; const Json &secret : items(design, "secrets")) {
        const QString place = file + ": secret " + QString::number(number++);
        if (!isWhole(text(secret, "name"), "[A-Z][A-Z0-9_]*"))
            problems.append(place + " needs a “name” in capitals, as an environment variable has (TRACKER_TOKEN).");
        if (text(secret, "about").isEmpty())
            problems.append(place + " needs “about”: what it is, and where the user gets it.");
    }
    const QList<Json> tools = items(design, "tools");
    if (tools.isEmpty())
        problems.append(
            file + " needs “tools”: at least one, each with a name, a description, whether it changes anything, and its input.");
    QStringList names;
    for (int number = 1; const Json &tool : tools) {
        const QString name = text(tool, "name"), place = QString("tool %1").arg(number++);
        if (!isWhole(name, "[a-z][a-z0-9_]*"))
            problems.append(file + ": " + place + " needs a “name” in lowercase letters, numbers and underscores (list_issues).");
        if (!name.isEmpty() && names.contains(name))
            problems.append(file + ": two tools are called " + name + '.');
        names.append(name);
        problems += toolProblems(tool, file, name.isEmpty() ? place : name);
    }
    return StageChecks::limited(problems);
}

// The entry that this creation has installed before. Fails when the name is that of another server.
static std::optional<MCPServerSettings> installed(const QString &name, const QString &folder)
{
    for (const MCPServerSettings &entry : MCP::load().servers) {
        if (entry.name != name)
            continue;
        if (entry.creation != QDir::cleanPath(folder))
            throw Failure(name + " is the name of a server you have already: give the connector another.");
        return entry;
    }
    return {};
}

static std::optional<QString> buildProblem(const QString &folder)
{
    const QString tooLong = "The connector took too long to build, or couldn't be built here.";
    try {
        const ShellResult result = PythonBuild::run(PythonBuild::line(server, server), folder);
        if (result.timedOut)
            return tooLong;
        return result.exitCode == 0 ? std::nullopt
                                    : std::optional("The connector doesn't build:\n" + Text::last(result.output, 6000).trimmed());
    } catch (const Failure &) {
        return tooLong;
    }
}

static QStringList differences(const QList<ConnectorTool> &offered, const Json &design, const QString &file)
{
    QStringList names, designed, problems;
    for (const ConnectorTool &tool : offered)
        names.append(tool.name);
    const auto listed = [](const QStringList &inputs) { return inputs.isEmpty() ? QString("nothing") : inputs.join(", "); };
    for (const Json &tool : items(design, "tools")) {
        const QString name = text(tool, "name");
        designed.append(name);
        const auto found = std::ranges::find(offered, name, &ConnectorTool::name);
        if (found == offered.end()) {
            problems.append(
                file + " has a tool called " + name + ", and the server doesn't offer it. It offers: " + names.join(", ") + '.');
            continue;
        }
        const Json schema = JsonText::read(found->inputSchema.toUtf8()).value_or(Json::object());
        QStringList takes;
        for (const auto &[input, about] : JsonObject::object(schema, "properties").items())
            takes.append(QString::fromStdString(input));
        takes.sort();
        if (const QStringList inputs = inputNames(tool); takes != inputs)
            problems.append(name + " takes " + listed(takes) + ", and " + file + " says " + listed(inputs) + ". Make them agree.");
    }
    for (const QString &name : names)
        if (!designed.contains(name.trimmed()))
            problems.append("The server offers " + name + ", which isn't in " + file + ": add it to the design, or take it out.");
    return problems;
}

// The tools that only read.
static QList<Json> toTry(const Json &design)
{
    QList<Json> tools = items(design, "tools");
    tools.removeIf([](const Json &tool) { return JsonObject::boolean(tool, "changes") != false; });
    return tools;
}

static std::optional<QString> triedProblem(const Json &tool, MCPServer &server, const QString &file)
{
    const Json &given = JsonObject::object(tool, "try");
    const QString expected = text(tool, "expects"),
                  start = text(tool, "name") + ", tried with " + QString::fromUtf8(JsonText::ordered(given)) + ", ";
    try {
        const MCPServer::Answer answer = server.call(text(tool, "name"), given);
        const QString reply = answer.text.trimmed();
        if (answer.failed)
            return start + "failed: " + Text::first(reply, 500);
        if (reply.isEmpty() || reply == "(No content.)")
            return start + "gave back nothing: a tool answers with text the model can read.";
        if (!reply.contains(expected, Qt::CaseInsensitive))
            return start + "didn't say “" + expected + "” (" + file + "'s “expects”). It said: " + Text::first(reply, 300);
        return {};
    } catch (const Failure &failure) {
        return start + "didn't answer: " + failure.message();
    }
}

QStringList ConnectorKit::servedProblems(const Json &design, const QString &file, const QString &folder)
{
    if (const QStringList problems = designProblems(design, file); !problems.isEmpty())
        return problems; // it may have changed since its own check
    MCPServerSettings settings{.name = text(design, "name"), .command = folder + '/' + PythonBuild::program(server)};
    const std::optional<MCPServerSettings> before = installed(settings.name, folder);
    if (const std::optional<QString> problem = buildProblem(folder))
        return {*problem};
    for (const QString &name : secretsOf(design))
        settings.environment[name] = before ? before->environment.value(name) : QString(); // the user gave it the installed one

    const auto running = std::make_shared<MCPServer>(settings);
    const auto ended = qScopeGuard([&] { running->end(); });
    running->connect();
    const MCPServerStatus status = running->status();
    if (const auto *failed = std::get_if<MCPServerStatus::Failed>(&status.value))
        return {"The server was built but didn't start as an MCP server: " + failed->message};
    QStringList problems = differences(running->tools(), design, file);
    if (problems.isEmpty() && !settings.environment.values().contains(""))
        for (const Json &tool : toTry(design))
            if (const std::optional<QString> problem = triedProblem(tool, *running, file))
                problems.append(*problem);
    return StageChecks::limited(problems);
}

QStringList ConnectorKit::missingKeys(const QString &file, const QString &folder)
{
    try {
        const Json design = StageChecks::object(file, folder);
        const std::optional<MCPServerSettings> entry = installed(text(design, "name"), folder);
        QStringList missing = toTry(design).isEmpty() ? QStringList() : secretsOf(design);
        missing.removeIf([&](const QString &name) { return entry && !entry->environment.value(name).isEmpty(); });
        return missing;
    } catch (const Failure &) {
        return {};
    }
}

QMap<QString, QString> ConnectorKit::aboutSecrets(const QString &creation)
{
    QMap<QString, QString> about;
    try {
        const Json design = StageChecks::object("connector.json", creation);
        for (const Json &secret : items(design, "secrets"))
            about[text(secret, "name")] = text(secret, "about");
    } catch (const Failure &) {
        // It may have been removed since.
    }
    return about;
}

// The sources in a program, as they will run.
static ExtensionKit::Contents sourcesIn(const QString &program)
{
    ExtensionKit::Contents sources;
    if (QFileInfo::exists(program))
        for (const auto &[name, contents] : Archive::files(
                 program, [](const QString &) { return true; }, 20'000'000)
                                                .asKeyValueRange())
            sources[name] = {contents};
    return sources;
}

static QString placeOf(const QString &name)
{
    return MCP::programs() + '/' + name + '/' + server;
}

Extension ConnectorKit::read(const QString &file, const QString &folder)
{
    const Json design = StageChecks::object(file, folder);
    if (const QStringList problems = designProblems(design, file); !problems.isEmpty())
        throw Failure(problems.join(' '));
    const QString program = PythonBuild::program(server), name = text(design, "name"), description = text(design, "description");
    if (!QFileInfo::exists(folder + '/' + program))
        throw Failure("the connector isn't built yet.");
    StageChecks::bytes(program, folder); // no link to somewhere else
    const std::optional<MCPServerSettings> before = installed(name, folder);
    Extension extension{.kind = ExtensionKit::Kind::Connector,
        .name = name,
        .folder = file,
        .creation = QDir::cleanPath(folder),
        .contents = sourcesIn(folder + '/' + program)};
    const QString place = placeOf(name), changes = ExtensionKit::changes(sourcesIn(place), extension.contents);
    QStringList secrets = secretsOf(design);
    secrets.sort();
    if (changes.isEmpty() && before && before->description == description && before->environment.keys() == secrets)
        return extension;
    extension.changes = "The connector " + name + " will be installed in " + PathPattern::abbreviated(place) +
        ", for all agents of this workspace. It runs as you: it can read your files and use the network" +
        (secrets.isEmpty() ? "" : ", and gets these keys when you enter them: " + secrets.join(", ")) + ".\n\n" + description +
        Text::following("\n\n", changes);
    return extension;
}

// One program of the sources that the user has seen, and of nothing else that the built one may hold.
static QByteArray packed(const ExtensionKit::Contents &sources)
{
    const QTemporaryDir place;
    for (const auto &[name, file] : sources.asKeyValueRange()) {
        const QString path = place.filePath("sources/" + StageChecks::inside(name));
        Files::makeFolder(QFileInfo(path).path());
        Files::write(path, file.contents);
    }
    Archive::zip(place.filePath("sources"), place.filePath("packed"));
    return "#!/usr/bin/python3\n" + Files::existing(place.filePath("packed"));
}

void ConnectorKit::install(const Extension &extension)
{
    const Extension now = read(extension.folder, extension.creation);
    if (now.contents != extension.contents || now.changes != extension.changes)
        throw Failure("its files were changed while the question waited, so nothing was installed. Finish the changes first.");
    const Json design = StageChecks::object(extension.folder, extension.creation);
    const QString place = placeOf(extension.name);
    Files::makeFolder(QFileInfo(place).path());
    Files::write(place, packed(extension.contents), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    const MCP::Server started = MCP::install({.name = extension.name,
        .command = place,
        .description = text(design, "description"),
        .variables = secretsOf(design),
        .creation = extension.creation,
        .workspaces = {Workspaces::current().handle}});
    const MCPServerStatus status = started->status();
    if (const auto *failed = std::get_if<MCPServerStatus::Failed>(&status.value))
        throw Failure("the connector was installed but didn't start: " + failed->message);
}
