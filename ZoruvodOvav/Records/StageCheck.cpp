#include "Records/StageCheck.h"

#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Platform/Text.h"

#include <QDir>
#include <QDirIterator>
#include <QRegularExpression>
#include <algorithm>

namespace {

// One kind of check: its word, how its line is read, and what it demands.
struct Kind {
    const char *word;
    const char *sentence; // <1> to <3> are the paths
    const char *needs = "a path"; // behind the word
    qsizetype fewest = 1; // paths
    qsizetype most = 1; // when it is one, what follows it is passed over
    const char *option = nullptr; // a word that may follow all of its paths
    const char *withAll = ""; // behind the sentence when no path was left out that could be
    const char *withOption = "";
    bool (*read)(StageCheck &check, const QString &text) = nullptr; // for a line that isn't paths alone. False when it doesn't fit
    bool runs = false; // something that an agent wrote
};

}

static QStringList wordsOf(const QString &text)
{
    return text.split(' ', Qt::SkipEmptyParts);
}

static bool readKeys(StageCheck &check, const QString &text)
{
    check.paths = wordsOf(text).mid(0, 1);
    check.names = wordsOf(text).mid(1);
    return true;
}

static bool readMinimum(StageCheck &check, const QString &text)
{
    const QStringList words = wordsOf(text);
    check.paths = words.mid(0, 1);
    check.minimum = words.value(1).toLongLong();
    return words.size() == 2 && check.minimum > 0;
}

static bool readSections(StageCheck &check, const QString &text)
{
    const QStringList words = wordsOf(text);
    check.paths = words.mid(0, 1);
    for (const QString &name : words.mid(1).join(' ').split('|', Qt::SkipEmptyParts))
        check.names.append(Text::trimmedOfSpaces(name));
    return !check.names.isEmpty() && !check.names.contains("");
}

static bool readListed(StageCheck &check, const QString &text)
{
    const QStringList words = wordsOf(text);
    const qsizetype dot = words.value(1).lastIndexOf('.');
    if (words.size() != 3 || dot < 1 || dot == words[1].size() - 1)
        return false;
    check.paths = {words[0], words[2]};
    check.list = words[1].left(dot);
    check.field = words[1].mid(dot + 1);
    return true;
}

static bool readRoutes(StageCheck &check, const QString &text)
{
    const QStringList words = wordsOf(text);
    check.paths = words.mid(0, 1);
    check.list = words.value(1);
    check.command = words.mid(2).join(' ');
    return words.size() > 2;
}

static bool readCommand(StageCheck &check, const QString &text)
{
    check.command = Text::trimmedOfSpaces(text);
    return !check.command.isEmpty();
}

static const QList<Kind> &kinds()
{
    static const QList<Kind> kinds{
        {.word = "json", .sentence = "<1> is valid JSON<keys>", .read = readKeys},
        {.word = "links", .sentence = "every local link in <1>'s pages leads to a file"},
        {.word = "checklist", .sentence = "<1> follows the checklist layout"},
        {.word = "words",
            .sentence = "<1> has at least <minimum> words (each file, for a folder)",
            .needs = "a path and a number of words",
            .read = readMinimum},
        {.word = "sections",
            .sentence = "<1> has these sections, each with text: <names>",
            .needs = "a file and its sections: sections NOTES.md Goal | Plan",
            .read = readSections},
        {.word = "listed",
            .sentence = "every <field> in <1>'s <list> is a file in <2>",
            .needs = "a JSON file, list.field and a folder: listed outline.json chapters.file chapters",
            .read = readListed},
        {.word = "table",
            .sentence = "<1> is the table <2> describes: its columns in order, complete rows, values of each column's type, and formulas "
                        "and totals that add up",
            .needs = "a CSV file and the JSON file that describes it: table data.csv sheet.json",
            .fewest = 2,
            .most = 2},
        {.word = "comic",
            .sentence = "<1> is a whole comic script: a title, a cast (each with name, sheet and look), and pages of panels (each with "
                        "file, shape, shot and its lines)"},
        {.word = "lettered",
            .sentence = "each page in <1> is an SVG in <2> that shows its panels and carries every one of their lines as text",
            .needs = "the comic's script and its folder of pages: lettered script.json pages",
            .fewest = 2,
            .most = 2},
        {.word = "film",
            .sentence = "<1> is a whole film script: a title, a cast (each with name, sheet and look, and a voice if they speak), and "
                        "shots (each with file, frame, seconds, shot and action)"},
        {.word = "filmed",
            .sentence = "each shot in <1> has its clip in <2>, about as long as the script says",
            .needs = "the film's script and its folder of clips, and can name the film: filmed script.json clips film.mp4",
            .fewest = 2,
            .most = 3,
            .withAll = ", and <3> is the clips joined"},
        {.word = "audio",
            .sentence = "<1> is a whole script: a title, voices (each with a name and one of the speech tool's voices), any music, and "
                        "segments (each with a file, and its words and who says them)"},
        {.word = "recorded",
            .sentence = "each segment in <1> has its sound in <2>, saying its words",
            .needs = "the piece's script and its folder of sound, and can name the mix: recorded script.json sound audio.m4a",
            .fewest = 2,
            .most = 3,
            .withAll = ", and <3> is them mixed"},
        {.word = "planned",
            .sentence = "<1> is a whole plan: a subject, the bundle it writes to, a depth, three or more questions, and documents (each "
                        "with a name, type, title and what it covers) that answer every question",
            .needs = "the plan and the inventory of what the bundle held: planned plan.json before.json",
            .fewest = 2,
            .most = 2},
        {.word = "dived",
            .sentence = "every document in <1> is in the bundle, with its sources, each of them in <2> and each source there used; nothing "
                        "else in the bundle changed",
            .needs = "the plan, the sources and the inventory, and can end in review: dived plan.json sources.json before.json review",
            .fewest = 3,
            .most = 3,
            .option = "review",
            .withOption = "; and it has its overview and open questions"},
        {.word = "app",
            .sentence = "<1> is a whole design: the app's name, what it keeps, and its screens (each with a name and a purpose)"},
        {.word = "shown", .sentence = "every screen in <1> has a sample, and each screen is drawn", .runs = true},
        {.word = "used", .sentence = "the app's UI tests (AppUITests) pass", .runs = true},
        {.word = "slides",
            .sentence = "<1> is a whole outline: a title, and slides (each with its point as its title, one of the kit's layouts, what it "
                        "shows and its notes)"},
        {.word = "deck",
            .sentence = "the presentation in <2> has every slide in <1>, and nothing on a slide runs off it, is too small to read, or "
                        "fails to load",
            .needs = "the presentation's outline and its folder: deck slides.json deck",
            .fewest = 2,
            .most = 2},
        {.word = "connector",
            .sentence = "<1> is a whole design: the connector's name, when to use it, any secrets it needs, and its tools (each with a "
                        "name, a description, whether it changes anything, its input, and a “try” if it only reads)"},
        {.word = "serves",
            .sentence = "the connector builds, starts as an MCP server, offers the tools in <1> with their inputs, and each tool that only "
                        "reads answers its “try”",
            .runs = true},
        {.word = "package",
            .sentence = "<1> is a whole design: the package's name, its kind (library or tool), a summary, its API, and for a tool its "
                        "command's name and at least three ways it's run"},
        {.word = "packaged",
            .sentence = "the package has no dependencies, builds, passes its tests (three or more), declares the API in <1>, and, for a "
                        "tool, each usage there runs as it says",
            .runs = true},
        {.word = "research",
            .sentence = "<1> is the research: the question, at least two sources (each with an id, a title, and a url or a knowledge "
                        "bundle document), and findings that each rest on some of them, with every source used"},
        {.word = "cited",
            .sentence = "<1> cites sources by number in square brackets, only ones in <2>, and every one of them",
            .needs = "the report and its research: cited REPORT.md sources.json",
            .fewest = 2,
            .most = 2},
        {.word = "brand",
            .sentence = "<1> is a whole brand: a name, seven colors with enough contrast where one is read on another, fonts that end in a "
                        "generic family, and two to five words for its voice",
            .needs = "the brand's JSON file, and can name its folder, and “page” after that: brand brand.json guide page",
            .most = 2,
            .option = "page",
            .withAll = "; <2>/logo.svg and <2>/mark.svg are plain SVG files",
            .withOption = ", and the guide page shows the logo and every color"},
        {.word = "plays", .sentence = "the game in <1> loads, starts when start is pressed, and plays ten seconds without an error"},
        {.word = "routes",
            .sentence = "the program starts (<command>) and answers every GET in <1>'s <list><pages>",
            .needs = "a JSON file, a list in it, and the command that runs the program: routes app.json pages python3 server.py",
            .read = readRoutes,
            .runs = true},
        {.word = "filled", .sentence = "<1> has no blanks left to fill in ([[like this]])"},
        {.word = "skill",
            .sentence = "<1> holds a whole skill: a SKILL.md with a name that's free, a description that says when to use it, "
                        "instructions, and nothing wide pre-approved"},
        {.word = "blueprint",
            .sentence = "<1> holds a whole blueprint: a BLUEPRINT.md with a name that's free, a description and guidance, and stages that "
                        "each have a description, what they produce, checks and instructions, running no commands"},
        {.word = "run",
            .sentence = "this command succeeds: <command>",
            .needs = "a command",
            .fewest = 0,
            .read = readCommand,
            .runs = true},
    };
    return kinds;
}

static const Kind *kindNamed(const QString &word)
{
    const auto kind = std::ranges::find_if(kinds(), [&](const Kind &each) { return word == each.word; });
    return kind == kinds().end() ? nullptr : &*kind;
}

static bool readPaths(StageCheck &check, const QString &text, const Kind &kind)
{
    check.paths = wordsOf(text);
    if (kind.most == 1)
        check.paths = check.paths.mid(0, 1);
    else if (kind.option && check.paths.size() == kind.most + 1 && check.paths.last() == kind.option)
        check.option = check.paths.takeLast();
    return check.paths.size() <= kind.most;
}

StageCheck StageChecks::parse(const QString &line)
{
    const QString word = wordsOf(line).value(0);
    if (word.isEmpty())
        throw Failure("an empty check");
    const Kind *kind = kindNamed(word);
    if (!kind) {
        QStringList words;
        for (const Kind &each : kinds())
            words.append(each.word);
        throw Failure("there's no check called “" + word + "” (" + words.join(", ") + ')');
    }
    StageCheck check{.kind = word};
    const QString text = line.mid(line.indexOf(word) + word.size());
    if (!(kind->read ? kind->read(check, text) : readPaths(check, text, *kind)) || check.paths.size() < kind->fewest)
        throw Failure("“" + line + "” needs " + kind->needs);
    for (const QString &path : check.paths)
        inside(path);
    return check;
}

QString StageChecks::summary(const StageCheck &check)
{
    const Kind *kind = kindNamed(check.kind);
    if (!kind)
        return {};
    const QMap<QString, QString> values{
        {"<1>", check.paths.value(0)},
        {"<2>", check.paths.value(1)},
        {"<3>", check.paths.value(2)},
        {"<minimum>", QString::number(check.minimum)},
        {"<names>", check.names.join(", ")},
        {"<keys>", check.names.isEmpty() ? "" : " with “" + check.names.join("”, “") + "”"},
        {"<list>", check.list},
        {"<pages>", check.list == "pages" ? " with a page" : ""},
        {"<field>", check.field},
        {"<command>", check.command},
    };
    static const QRegularExpression place("<\\w+>");
    const QString text =
        kind->sentence + QString(check.paths.size() == kind->most ? kind->withAll : "") + (check.option.isEmpty() ? "" : kind->withOption);
    QString summary;
    qsizetype copied = 0;
    for (auto places = place.globalMatch(text); places.hasNext();) {
        const QRegularExpressionMatch match = places.next();
        summary += text.mid(copied, match.capturedStart() - copied) + values.value(match.captured());
        copied = match.capturedEnd();
    }
    return summary + text.mid(copied);
}

bool StageChecks::runsSomething(const StageCheck &check)
{
    const Kind *kind = kindNamed(check.kind);
    return kind && kind->runs;
}

bool StageChecks::isInside(const QString &path)
{
    return !path.startsWith('/') && !path.startsWith('~') && !path.split('/').contains("..");
}

QString StageChecks::inside(const QString &path)
{
    if (!isInside(path))
        throw Failure("“" + path + "” must be a path inside the creation's folder");
    return path;
}

bool StageChecks::staysInside(const QString &path, const QString &folder)
{
    return Files::isAtOrIn(Files::resolved(path), Files::resolved(folder));
}

static void refuseLinkOut(const QString &name, const QString &folder)
{
    if (!StageChecks::staysInside(folder + '/' + name, folder))
        throw Failure(name + " is a link that leads out of the creation's folder: put the file itself there.");
}

QByteArray StageChecks::bytes(const QString &name, const QString &folder)
{
    refuseLinkOut(name, folder);
    try {
        return Files::existing(folder + '/' + name);
    } catch (const Failure &) {
        throw Failure(name + " is missing.");
    }
}

Json StageChecks::object(const QString &name, const QString &folder)
{
    const std::optional<Json> json = JsonText::read(bytes(name, folder));
    if (!json || !json->is_object())
        throw Failure(name + " isn't a JSON object.");
    return *json;
}

QString StageChecks::text(const QString &name, const QString &folder)
{
    refuseLinkOut(name, folder);
    const QString file = folder + '/' + name;
    if (const std::optional<QString> text = Files::textIfReadable(file))
        return *text;
    throw Failure(name + (QFileInfo(file).isFile() ? " can't be read: save it as UTF-8 text." : " is missing."));
}

QStringList StageChecks::textFiles(const QString &path, const QString &folder)
{
    if (!QFileInfo(path).isDir())
        return QFileInfo::exists(path) && staysInside(path, folder) ? QStringList{path} : QStringList();
    static const QStringList endings{"md", "markdown", "txt", "html", "fountain"};
    QStringList files;
    QDirIterator walk(path, QDir::Files, QDirIterator::Subdirectories);
    while (walk.hasNext())
        if (const QString file = walk.next(); endings.contains(walk.fileInfo().suffix().toLower()) && staysInside(file, folder))
            files.append(file);
    files.sort();
    return files;
}

QString StageChecks::name(const QString &path, const QString &folder)
{
    const QString file = QDir::cleanPath(path), root = QDir::cleanPath(folder) + '/';
    return file.startsWith(root) ? file.mid(root.size()) : file;
}

std::optional<QString> StageChecks::fileNameProblem(const QString &name, const QStringList &endings)
{
    if (name.isEmpty() || name.contains('/') || !isInside(name))
        return "a file's name (no folders)";
    if (endings.contains(QFileInfo(name).suffix().toLower()))
        return {};
    return "a name ending in ." + endings.join(", .");
}

QStringList StageChecks::limited(const QStringList &problems)
{
    constexpr qsizetype most = 12;
    if (problems.size() <= most)
        return problems;
    return problems.mid(0, most) + QStringList("… and " + QString::number(problems.size() - most) + " more like these.");
}
