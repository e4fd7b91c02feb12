#include "Creations/Kinds/Packages/PackageKit.h"

#include "Creations/Kinds/Shared/PythonBuild.h"
#include "Creations/Kinds/Shared/SharedChecks.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Platform/Programs/Programs.h"
#include "Platform/Text.h"

#include <QDirIterator>
#include <QRegularExpression>
#include <QTemporaryDir>

using namespace std::chrono_literals;
using SharedChecks::text, SharedChecks::items;

QStringList PackageKit::package(const StageCheck &check, const Creation &creation)
{
    const QString &file = check.paths.first();
    return designProblems(StageChecks::object(file, creation.folder), file);
}

QStringList PackageKit::packaged(const StageCheck &check, const Creation &creation)
{
    const QString &file = check.paths.first();
    return builtProblems(StageChecks::object(file, creation.folder), file, creation.folder);
}

static bool isWhole(const QString &text, const char *pattern)
{
    return QRegularExpression(QRegularExpression::anchoredPattern(pattern)).match(text).hasMatch();
}

static bool isTool(const Json &design)
{
    return text(design, "kind") == "tool";
}

QString PackageKit::identifier(const QString &name)
{
    const QStringList parts = name.split('(', Qt::SkipEmptyParts).value(0).split('.', Qt::SkipEmptyParts);
    const QString called = parts.isEmpty() ? QString() : parts.last();
    QString identifier;
    for (const QChar letter : called)
        if (letter.isLetterOrNumber() || letter == '_')
            identifier += letter;
    return identifier;
}

static QStringList usageProblems(const Json &usage, const QString &place)
{
    QStringList problems;
    if (!JsonObject::texts(usage, "run"))
        problems.append(place + " needs “run”: the arguments, as a list of strings ([] for none).");
    if (text(usage, "expects").isEmpty())
        problems.append(place + " needs “expects”: words its output is sure to hold.");
    for (const auto &[path, content] : JsonObject::object(usage, "files").items())
        if (const QString name = QString::fromStdString(path); name.isEmpty() || !StageChecks::isInside(name))
            problems.append(place + "'s file “" + name + "” has to be a plain path, inside the folder the tool is run in.");
    return problems;
}

static QStringList toolProblems(const Json &design, const QString &file)
{
    const QString failing = file +
        ": one usage should be something going wrong (a file that isn't there, a bad argument), with the “status” the tool ends with (1).";
    const QList<Json> usages = items(design, "usage");
    QStringList problems;
    if (!isWhole(text(design, "tool"), "[a-z][a-z0-9-]*"))
        problems.append(file + " needs “tool”: the command's name as it's typed, in lowercase letters, numbers and hyphens (wordcount).");
    if (usages.size() < 3)
        problems.append(file +
            " needs “usage”: at least three ways the tool is run, each with its arguments (“run”) and what its output must hold "
            "(“expects”): its help, its main use, and something going wrong.");
    for (int number = 1; const Json &usage : usages)
        problems += usageProblems(usage, file + ": usage " + QString::number(number++));
    if (std::ranges::none_of(usages, [](const Json &usage) { return JsonObject::integer(usage, "status").value_or(0) != 0; }))
        problems.append(failing);
    return problems;
}

QStringList PackageKit::designProblems(const Json &design, const QString &file)
{
    QStringList problems;
    if (!isWhole(text(design, "name"), "[A-Z][A-Za-z0-9]*"))
        problems.append(
            file + " needs a “name”: the package's, and its library's as code imports it, in capitalized words run together (WordCount).");
    if (!isTool(design) && text(design, "kind") != "library")
        problems.append(file + " needs a “kind”: library (code other code uses) or tool (a command run in a terminal).");
    if (Text::count(text(design, "summary")) < 15)
        problems.append(file + " needs a “summary”: what it does, in a sentence.");
    const QList<Json> api = items(design, "api");
    if (api.isEmpty())
        problems.append(file +
            " needs “api”: what the library offers (each type or function's “name” and what it's “about”). A tool has one too: its logic "
            "is a library, so it can be tested.");
    for (int number = 1; const Json &entry : api) {
        if (identifier(text(entry, "name")).isEmpty() || text(entry, "about").isEmpty())
            problems.append(QString("%1: api %2 needs a “name” (a class's, or a function's as it's called: count(text)) and “about”.")
                                .arg(file)
                                .arg(number));
        ++number;
    }
    return StageChecks::limited(isTool(design) ? problems + toolProblems(design, file) : problems);
}

// In place of the parser that only newer versions of Python bring along: what the lines of its sections say.
static QStringList manifestProblems(const Json &design, const QString &folder)
{
    const QString file = "pyproject.toml", name = text(design, "name"), tool = text(design, "tool");
    const std::optional<QString> manifest = Files::textIfReadable(folder + '/' + file);
    if (!manifest)
        return {file + " is missing."};
    const auto has = [&](const QString &line) {
        return manifest->contains(QRegularExpression("^\\s*" + line, QRegularExpression::MultilineOption));
    };
    QStringList problems;
    if (has(R"("?(project\.)?dependencies"?\s*=\s*+(?!\[\s*\]))") || has(R"(dynamic\s*=[^\]]*["']dependencies["'])"))
        problems.append(
            file + " depends on other packages: this one uses only what ships with Python and the system. Take the dependencies out.");
    if (!has(R"(name\s*=\s*["'])" + name + R"(["'])"))
        problems.append(file + " needs the package's name under [project]: name = \"" + name + "\".");
    if (isTool(design) &&
        !(has(R"(\[project\.scripts\])") && has("[\"']?" + tool + R"(["']?\s*=\s*["'])" + name + R"(\.__main__:main["'])")))
        problems.append(file + " needs the command " + tool + " under [project.scripts], made from main() in Sources/" + name +
            "/__main__.py: " + tool + " = \"" + name + ".__main__:main\".");
    return problems;
}

static std::optional<QString> buildProblem(const Json &design, const QString &folder)
{
    const QString tooLong = "The package took too long to build.";
    try {
        const ShellResult result = PythonBuild::run(PythonBuild::line("Sources", isTool(design) ? text(design, "tool") : ""), folder);
        if (result.timedOut)
            return tooLong;
        return result.exitCode == 0 ? std::nullopt
                                    : std::optional("The package doesn't build:\n" + Text::last(result.output, 6000).trimmed());
    } catch (const Failure &) {
        return tooLong;
    }
}

qint64 PackageKit::testsRun(const QString &output)
{
    static const QRegularExpression summary("^Ran (\\d+) tests? in ", QRegularExpression::MultilineOption);
    qint64 most = 0;
    for (auto found = summary.globalMatch(output); found.hasNext();)
        most = std::max(most, found.next().captured(1).toLongLong());
    return most;
}

// The tests' output, or what is wrong with them.
static std::variant<QString, QStringList> tested(const QString &folder)
{
    const QStringList tooLong{"The tests took too long."};
    try {
        const ShellResult result = PythonBuild::run("PYTHONPATH=Sources python3 -m unittest discover -s Tests", folder);
        if (result.timedOut)
            return tooLong;
        if (result.exitCode != 0) // its last lines: others with "error" in them may be the tool's own
            return QStringList{"The tests fail:\n" + Text::last(result.output, 3000).trimmed()};
        return result.output;
    } catch (const Failure &) {
        return tooLong;
    }
}

static QStringList missingFromAPI(const Json &design, const QString &file, const QString &folder)
{
    QString sources;
    QDirIterator walk(folder + "/Sources", {"*.py"}, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
    while (walk.hasNext())
        sources += Files::textIfReadable(walk.next()).value_or("") + '\n';
    QStringList problems;
    for (const Json &entry : items(design, "api")) {
        const QString name = text(entry, "name"), identifier = PackageKit::identifier(name);
        const QRegularExpression declaration(
            "^\\s*((async\\s+)?def|class)\\s+" + identifier + "\\b|^\\s*" + identifier + "\\s*(:[^=\n]+)?=(?!=)",
            QRegularExpression::MultilineOption | QRegularExpression::UseUnicodePropertiesOption);
        if (identifier != "__init__" && !sources.contains(declaration)) // many classes get that by themselves
            problems.append(
                file + " lists " + name + " in the API, but Sources/" + text(design, "name") + " declares no " + identifier + '.');
    }
    return problems;
}

// What goes wrong when the tool is run in a folder of its own as the design says.
static std::optional<QString> usageProblem(const Json &usage, const QString &called, const QString &file, const QString &program)
{
    const QTemporaryDir place(QDir::tempPath() + "/harness-usage-XXXXXX");
    ProgramResult result;
    try {
        const auto files = JsonObject::table(JsonObject::object(usage, "files")).value_or(QMap<QString, QString>());
        for (const auto &[name, content] : files.asKeyValueRange()) {
            const QString path = place.filePath(name);
            Files::makeFolder(QFileInfo(path).path());
            Files::write(path, content.toUtf8());
        }
        result = Programs::run({.program = program,
                                   .arguments = JsonObject::texts(usage, "run").value_or(QStringList()),
                                   .folder = place.path(),
                                   .input = JsonObject::text(usage, "input").value_or("").toUtf8(),
                                   .mergesErrors = true},
            {.time = 30s, .output = 20'000});
    } catch (const Failure &failure) {
        return called + " couldn't be run: " + failure.message();
    }
    if (result.timedOut)
        return called + " didn't end within 30 seconds: a tool mustn't wait for input it wasn't given.";
    const QString written = QString::fromUtf8(result.output).trimmed(), start = Text::first(written, 300),
                  expected = text(usage, "expects");
    if (const int status = int(JsonObject::integer(usage, "status").value_or(0)); result.exitCode != status)
        return called + " ended with status " + (result.exitCode ? QString::number(*result.exitCode) : "none") + ", and " + file +
            " says " + QString::number(status) + ". It wrote: " + start;
    if (!written.contains(expected, Qt::CaseInsensitive))
        return called + " didn't write “" + expected + "”. It wrote: " + (start.isEmpty() ? "nothing" : start);
    return {};
}

QStringList PackageKit::builtProblems(const Json &design, const QString &file, const QString &folder)
{
    // It may have changed since its own check, and its names become paths and command lines.
    for (const QStringList &problems : {designProblems(design, file), manifestProblems(design, folder)})
        if (!problems.isEmpty())
            return problems;
    if (const std::optional<QString> problem = buildProblem(design, folder))
        return {*problem};
    const std::variant<QString, QStringList> output = tested(folder);
    if (const auto *problems = std::get_if<QStringList>(&output))
        return *problems;
    QStringList problems;
    if (const qint64 count = testsRun(std::get<QString>(output)); count < 3)
        problems.append("The package has " + Text::counted(count, "test") +
            ": it needs at least three, covering what it's for, its edges, and what it refuses.");
    problems += missingFromAPI(design, file, folder);
    if (!isTool(design))
        return StageChecks::limited(problems);
    const QString tool = text(design, "tool"), program = PythonBuild::program(tool);
    if (!QFileInfo(folder + '/' + program).isExecutable())
        return problems + QStringList{"The build made no program called " + tool + " (" + program + ")."};
    for (int number = 1; const Json &usage : items(design, "usage")) {
        const QString line = (QStringList(tool) + JsonObject::texts(usage, "run").value_or(QStringList())).join(' ');
        const QString called = QString("Usage %1 (%2)").arg(number++).arg(line);
        if (const std::optional<QString> problem = usageProblem(usage, called, file, folder + '/' + program))
            problems.append(*problem);
    }
    return StageChecks::limited(problems);
}
