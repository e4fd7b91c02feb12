/*
 * Checks an app written in QML: its design as JSON, then whether its screens can be drawn and its
 * window starts, then whether its tests pass. The design check only reads; the other two start qml
 * or qmltestrunner through run, which gives the program the creation's folder and a temporary
 * home. shownProblems and usedProblems do this inside the shared gate and turn a Failure into a
 * problem sentence. pictures doesn't enter the gate itself and lets its Failures through to the
 * caller. What the programs print is the sole source of sample names, errors and test results, so
 * the patterns here have to fit their output.
 */
#include "Creations/Kinds/Apps/Apps.h"

#include "Creations/Kinds/Shared/SharedChecks.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Platform/Programs/Shell.h"
#include "Platform/Text.h"
#include "Platform/Wording.h"

#include <QDir>
#include <QRegularExpression>
#include <csignal>

using namespace std::chrono_literals;

// Where the runtime of QML and its test runner lie.
static const QString programs = "/usr/lib/qt6/bin/";

// A single gate for the whole process. It is made on the first call, and C++ sees to it that
// simultaneous first calls make it once.
StoppableGate &Apps::oneAtATime()
{
    static StoppableGate gate;
    return gate;
}

// The check must have at least one path. It serves both to find the file and to name it in the
// sentences. A Failure from reading it isn't caught here and goes on to the caller.
QStringList Apps::app(const StageCheck &check, const Creation &creation)
{
    const QString &file = check.paths.first();
    return designProblems(StageChecks::object(file, creation.folder), file);
}

QStringList Apps::shown(const StageCheck &check, const Creation &creation)
{
    return shownProblems(StageChecks::object(check.paths.first(), creation.folder), creation.folder);
}

// The check's paths aren't used, since the tests have a fixed folder, uiTests.
QStringList Apps::used(const StageCheck &, const Creation &creation)
{
    return usedProblems(creation.folder);
}

static QStringList dataProblems(const Json &design, const QString &file)
{
    const auto data = design.find("data");
    // An empty list passes, because all_of is true when there is nothing to test. Anything else
    // that isn't a list of objects ends the check here, so the loop below can rely on objects.
    if (data == design.end() || !data->is_array() || !std::ranges::all_of(*data, [](const Json &item) { return item.is_object(); }))
        return {file + " needs “data”: a list of what the app keeps (an empty list, if nothing)."};
    QStringList problems;
    // Items are counted from 1. A problem names the item when it can, else its place: a second
    // item without a name and fields is called “item 2 of “data”” in both sentences.
    for (int number = 1; const Json &item : *data) {
        const QString name = SharedChecks::text(item, "name"), place = QString("item %1 of “data”").arg(number++);
        if (name.isEmpty())
            problems.append(file + ": " + place + " needs a “name”.");
        if (SharedChecks::items(item, "fields").isEmpty())
            problems.append(file + ": " + (name.isEmpty() ? place : name) + " needs “fields”: a list, each with “name” and “type”.");
    }
    return problems;
}

// A picture of the screen gets this name, so it leads nowhere else.
static bool isScreenName(const QString &name)
{
    static const QRegularExpression sound("\\A[a-z0-9-]+\\z");
    return sound.match(name).hasMatch();
}

static QStringList screenProblems(const Json &design, const QString &file)
{
    const QList<Json> screens = SharedChecks::items(design, "screens");
    if (screens.isEmpty())
        return {file + " needs “screens”: a list of the app's screens, each with “name”, “title” and “purpose”."};
    QStringList problems, names;
    for (int number = 1; const Json &screen : screens) {
        const QString name = SharedChecks::text(screen, "name"), place = QString("screen %1").arg(number++);
        // A missing name is empty and fails the pattern too, so it gets this same sentence. Only
        // names that fit are remembered: with today, today and Today!, the second is reported as a
        // double and the third for its spelling.
        if (!isScreenName(name))
            problems.append(file + ": " + place +
                " needs a “name” of lowercase letters, numbers and hyphens (its sample is found by it): today, habit-detail.");
        else if (names.contains(name))
            problems.append(file + ": two screens are called " + name + '.');
        else
            names.append(name);
        if (SharedChecks::text(screen, "purpose").isEmpty())
            problems.append(file + ": " + (name.isEmpty() ? place : name) + " needs a “purpose”: what it's for, in a sentence.");
    }
    return problems;
}

QStringList Apps::designProblems(const Json &design, const QString &file)
{
    QStringList problems;
    if (SharedChecks::text(design, "name").isEmpty())
        problems.append(file + " needs a “name”: the app's name.");
    // The parts are checked independently, so a missing name doesn't hide problems with the data
    // or the screens.
    return StageChecks::limited(problems + dataProblems(design, file) + screenProblems(design, file));
}

// Makes one word for the shell out of any text. Nothing is special within single quotes except the
// quote itself, so each one closes the quoting, adds an escaped quote and opens it again: it's
// becomes 'it'\''s'.
static QString quoted(const QString &text)
{
    return '\'' + QString(text).replace('\'', R"('\'')") + '\'';
}

// Runs one of the two programs with the creation's folder alone, and a new home, where QML keeps what the app saves. End.qml there ends
// the program a second after what is named before it has started. A loop that never ends is stopped after a minute of work; waiting
// doesn't count.
static ShellResult run(const QString &program, const QString &folder, bool isDark, std::chrono::minutes limit)
{
    // The program comes with its arguments, so the first word alone is tested: for “qml
    // Window.qml” that is the file qml in the folder of programs.
    if (!QFileInfo(programs + program.section(' ', 0, 0)).isExecutable())
        throw Failure("The runtime of QML isn't installed on this " MACHINE
                      " (the packages qml-qt6 and qt6-declarative-dev-tools), so the app can't be run.");
    const QString place = Files::resolved(folder);
    // The soft limit counts seconds of processor time and is inherited by the program, which gets
    // SIGXCPU when they are used up; isStuck looks for that. The trap removes the temporary home
    // however the program ended. The offscreen platform lets QML draw without a display, and Qt's
    // messages are forced to the standard error stream.
    const QString line =
        QString("ulimit -S -t 60; home=$(mktemp -d); trap 'rm -rf \"$home\"' EXIT; "
                "echo 'import QtQml; Timer { interval: 1000; running: true; onTriggered: Qt.quit() }' > \"$home/End.qml\"; "
                "export HOME=\"$home\" "
                "XDG_DATA_HOME=\"$home\" XDG_RUNTIME_DIR=\"$home\" "
                "QT_QPA_PLATFORM=offscreen QT_QUICK_CONTROLS_STYLE=Material QT_QUICK_CONTROLS_MATERIAL_THEME=%1 "
                "QT_FORCE_STDERR_LOGGING=1; ")
            .arg(isDark ? "Dark" : "Light");
    // The program is added after arg() has filled in the theme, so a percent sign in its arguments
    // stays as it is. The time limit here is by the clock and comes on top of the one for
    // processor time.
    return Shell::runIn({.places = {{place, Sandbox::Access::Writing}}}, line + programs + program, place, limit, 4'000'000);
}

// A shell reports a program that was ended by a signal as 128 plus the signal's number. Where
// SIGXCPU is 24, that is 152.
static bool isStuck(const ShellResult &result)
{
    return result.exitCode == 128 + SIGXCPU;
}

// What one of the app's files says, a line each, without the errors that the app raised meanwhile: with any, it fails.
static QStringList said(const QString &file, const QString &arguments, const QString &folder, const QString &doing, bool isDark)
{
    static constexpr std::chrono::minutes limit{15};
    if (!QFileInfo::exists(folder + '/' + file))
        throw Failure("The app's " + file + " is missing.");
    const ShellResult result = run("qml " + file + ' ' + arguments, folder, isDark, limit);
    if (result.timedOut)
        throw Failure(QString("%1 took longer than %2 minutes, and was stopped.").arg(doing).arg(limit.count()));
    if (isStuck(result))
        throw Failure(doing + " never came to an end: look for a loop in the app that doesn't stop.");
    // Finds messages that begin with a place in the code, such as “Main.qml:12:5: TypeError: …”.
    // The end of the pattern leaves out lines where “qml: ” follows the place, as those are the
    // app's own output and no error.
    static const QRegularExpression error(R"((^|/)([^/\s]+\.(qml|js|mjs)):(\d+)(:\d+)?:? (?!\s*qml: ))");
    QStringList said, errors;
    for (QString line : result.output.split('\n', Qt::SkipEmptyParts)) {
        // Cuts off the five characters of “qml: ”, which the qml program puts before what is
        // logged: “qml: sample today” becomes “sample today”.
        if (line.startsWith("qml: "))
            said.append(line.mid(5));
        else if (line.contains(error))
            errors.append(line.remove("file://" + Files::resolved(folder) + '/'));
    }
    // An expression that is evaluated many times can raise the same error each time; one line of
    // it is enough.
    errors.removeDuplicates();
    // An error fails the run even when the program ended with 0, and an exit code other than 0
    // fails it even without a line that the pattern knows. In that case the end of the output is
    // shown instead.
    if (!errors.isEmpty() || result.exitCode != 0)
        throw Failure(doing + " failed:\n" +
            (errors.isEmpty() ? Text::last(result.output.trimmed(), 3000) : StageChecks::limited(errors).join('\n')));
    return said;
}

static QStringList snapshots(const QString &arguments, const QString &folder, const QString &doing, bool isDark)
{
    // The two hyphens end the options of the qml program itself; what follows is for
    // Snapshots.qml.
    return said("Snapshots.qml", "-- " + arguments, folder, doing, isDark);
}

static QStringList sampleNames(const QString &folder)
{
    QStringList names;
    // Other lines that Snapshots.qml logs are passed over. Of “sample today”, the seven characters
    // of “sample ” are cut off and “today” is left.
    for (const QString &line : snapshots("--list", folder, "Listing the samples", false))
        if (line.startsWith("sample "))
            names.append(line.mid(7));
    return names;
}

QList<Apps::Picture> Apps::pictures(const QString &folder, const QStringList &screens, bool isDark, std::optional<QSize> size)
{
    Files::makeFolder(folder + "/screenshots");
    QList<Picture> pictures;
    for (const QString &screen : screens) {
        // The name becomes part of a path, so it is tested before anything is removed or drawn:
        // with slashes or dots it could lead out of the screenshots folder.
        if (!isScreenName(screen))
            throw Failure("“" + screen + "” isn't the name of a screen: that has only lowercase letters, numbers and hyphens.");
        // The program works in the creation's folder and gets the short name; this side needs the
        // full path to remove and find the file. The dark picture of today is
        // screenshots/today-dark.png.
        const QString name = "screenshots/" + screen + (isDark ? "-dark.png" : ".png"), file = folder + '/' + name;
        QFile::remove(file); // an old one would look like the new
        snapshots("--screen " + quoted(screen) + " --to " + quoted(name) +
                (size ? QString(" --width %1 --height %2").arg(size->width()).arg(size->height()) : QString()),
            folder, "Drawing “" + screen + "”", isDark);
        // As the old picture was removed, a file that exists now comes from this run.
        if (!QFileInfo::exists(file))
            throw Failure("“" + screen + "” wasn't drawn.");
        pictures.append({screen, file});
    }
    return pictures;
}

QStringList Apps::shownProblems(const Json &design, const QString &folder)
{
    QStringList screens;
    for (const Json &screen : SharedChecks::items(design, "screens"))
        if (const std::optional<QString> name = JsonObject::text(screen, "name"))
            screens.append(*name);
    // Without this, a design that lists no screens would pass with nothing drawn.
    if (screens.isEmpty())
        return {"app.json needs its “screens”."};
    return oneAtATime().run([&]() -> QStringList {
        try {
            const QStringList samples = sampleNames(folder);
            QStringList problems;
            // Every missing sample is named in one go, and drawing, which starts the program once
            // for each screen, begins only when none is missing.
            for (const QString &screen : screens)
                if (!samples.contains(screen))
                    problems.append("Samples.js has no sample called “" + screen +
                        "” (app.json lists that screen). It has: " + samples.join(", ") + '.');
            if (problems.isEmpty()) {
                // The list of pictures isn't needed here. What counts is that a screen that can't
                // be drawn throws, and the handler below makes a problem of it.
                pictures(folder, screens, false);
                // $home is known only to the shell line that run builds, so this argument stands
                // in double quotes, where the shell fills it in; quoted() would keep it as
                // written.
                said("Window.qml", "\"$home/End.qml\"", folder, "Starting the app", false); // which no picture and no test does
            }
            return problems;
        } catch (const Failure &failure) {
            return {failure.message()};
        }
    });
}

// The failures in what the test runner wrote, a line each: "test_adding failed at tst_app.qml:16: Compared values are not the same".
// A test that was skipped, or expected to fail, counts, and so does an error in the app's own code, though the runner passes these.
static QStringList failures(const QString &output)
{
    static const QRegularExpression failed(R"(^(?:FAIL!|XFAIL|XPASS|SKIP)\s*: \w+::(?:.+::)?(\w+)\(.*?\) ?(.*)$)"),
        place(R"(^\s+Loc: \[(?:.*/)?([^/]+)\((\d+)\)\])"),
        misread(R"(^\s+/(?:.*/)?([^/]+\.(?:qml|js|mjs)):(\d+),\d+: (?!Type \w+ unavailable)(.*)$)"),
        warned(R"(^Q(?:WARN|CRITICAL|FATAL)\s*: \w+::(?:.+::)?(\w+)\(.*?\) file://(?:.*/)?([^/]+\.(?:qml|js|mjs)):(\d+)(?::\d+)?:? (.*)$)");
    QStringList failures;
    // These carry a failure from its first line to its “Loc:” line. As long as name isn't empty,
    // the failure still waits for its place, and indented lines belong to it.
    QString name, message;
    for (const QString &line : output.split('\n')) {
        if (const auto found = failed.match(line); found.hasMatch()) {
            name = found.captured(1);
            message = found.captured(2);
            failures.append(name + " failed: " + message);
        } else if (const auto found = place.match(line); found.hasMatch() && !name.isEmpty()) {
            // Writes the sentence anew, now with the place and the compared values. From “FAIL! :
            // App::test_adding() Compared values are not the same”, its indented values and “Loc:
            // [/x/tst_app.qml(16)]” comes “test_adding failed at tst_app.qml:16: Compared values
            // are not the same”, followed by the values.
            failures.last() = name + " failed at " + found.captured(1) + ':' + found.captured(2) + ": " + message;
            // With the name cleared, indented lines that come later aren't added to this failure.
            name.clear();
        } else if (const auto found = misread.match(line); found.hasMatch()) {
            failures.append(found.captured(1) + ':' + found.captured(2) + ": " + found.captured(3));
        } else if (const auto found = warned.match(line); found.hasMatch()) {
            failures.append(found.captured(1) + " failed at " + found.captured(2) + ':' + found.captured(3) + ": " + found.captured(4));
        } else if (!name.isEmpty() && line.startsWith("   ")) {
            message += ' ' + line.simplified(); // the values that were compared
        }
    }
    failures.removeDuplicates();
    return failures.mid(0, 12);
}

// What one file of tests reports.
static QStringList problemsOf(const QString &file, const QString &folder)
{
    static constexpr std::chrono::minutes limit{20};
    const ShellResult result = run("qmltestrunner -v1 -input " + quoted(Apps::uiTests + '/' + file), folder, false, limit);
    // Fits the line that the runner prints on entering a test, which it does because of -v1. The
    // multiline option lets ^ and $ match at each line of the output.
    static const QRegularExpression entered(R"(^INFO\s*: .+::(test_\w+)\(.*\) entering$)", QRegularExpression::MultilineOption);
    if (result.timedOut || isStuck(result)) {
        // A test that hangs reports nothing more, so the last one entered is the one that was
        // running.
        QString last;
        for (auto found = entered.globalMatch(result.output); found.hasNext();)
            last = found.next().captured(1);
        return {(result.timedOut ? QString("The tests took longer than %1 minutes, and were stopped").arg(limit.count())
                                 : QString("The tests were stopped: the app or a test is in a loop that never ends")) +
            (last.isEmpty() ? "." : ", in " + last + " (" + file + ").")};
    }
    QStringList problems = failures(result.output);
    // The runner can fail with output that none of the patterns in failures knows; the end of it
    // is then the best explanation there is.
    if (problems.isEmpty() && result.exitCode != 0)
        problems.append(file + ": " + Text::last(result.output.trimmed(), 3000));
    // A run without failures proves nothing if no test was entered. usedProblems searches the
    // plain text, so it also counts a test that stands in a comment; here that comes to light.
    if (problems.isEmpty() && !result.output.contains(entered))
        problems.append(file + ": none of its tests was run. Is each a function of its TestCase, and none in a comment?");
    return problems;
}

QStringList Apps::usedProblems(const QString &folder)
{
    const QDir tests(folder + '/' + uiTests);
    QStringList files, others;
    QString text;
    for (const QString &file : tests.entryList({"*.qml"}, QDir::Files, QDir::Name)) {
        const QString contents = Files::textIfReadable(tests.filePath(file)).value_or("");
        static const QRegularExpression test(R"(\bfunction\s+test_\w+)");
        // Files without a test function, such as helpers, go on neither list, but their text still
        // counts in the search for the starting test.
        if (contents.contains(test))
            (file.startsWith("tst_") ? files : others).append(file);
        text += contents + '\n';
    }
    // Comes before the test for no files at all, so that somebody whose single file has the wrong
    // name is told about the name and not asked to write tests.
    if (!others.isEmpty())
        return {uiTests + '/' + others.first() + " isn't run: the names of files with tests begin with tst_."};
    if (files.isEmpty())
        return {uiTests + " has no tests: write one for each thing a person does in the app (function test_…)."};
    if (text.contains("test_addingOneCounts") && text.contains("Add one"))
        return {
            uiTests + "/tst_app.qml still has the starting test, which is for the placeholder screen: write the app's own in its place."};
    return oneAtATime().run([&]() -> QStringList {
        try {
            // The files run one after another within one pass of the gate, and their failures are
            // gathered into a single problem. A Failure, such as a missing runtime, ends the loop,
            // and its message is returned in place of what was gathered.
            QStringList failures;
            for (const QString &file : files)
                failures += problemsOf(file, folder);
            if (failures.isEmpty())
                return {};
            return {"The app's tests in " + uiTests + " failed:\n  " + failures.join("\n  ")};
        } catch (const Failure &failure) {
            return {failure.message()};
        }
    });
}
