#include "Records/StageCheck.h"

#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Text.h"

#include <QDir>
#include <QDirIterator>
#include <algorithm>

using Kind = StageCheck::Kind;

namespace {

// What a kind's line needs behind its first word. Most take one path, and pass over what follows it.
struct Form {
    const char *needs = "a path";
    qsizetype fewest = 1; // paths
    qsizetype most = 1;
    const char *option = nullptr; // a word that may follow all of its paths
};

}

static const QMap<Kind, Form> &forms()
{
    static const QMap<Kind, Form> forms{
        {Kind::Words, {"a path and a number of words"}},
        {Kind::Sections, {"a file and its sections: sections NOTES.md Goal | Plan"}},
        {Kind::Listed, {"a JSON file, list.field and a folder: listed outline.json chapters.file chapters"}},
        {Kind::Table, {"a CSV file and the JSON file that describes it: table data.csv sheet.json", 2, 2}},
        {Kind::Lettered, {"the comic's script and its folder of pages: lettered script.json pages", 2, 2}},
        {Kind::Filmed, {"the film's script and its folder of clips, and can name the film: filmed script.json clips film.mp4", 2, 3}},
        {Kind::Planned, {"the plan and the inventory of what the bundle held: planned plan.json before.json", 2, 2}},
        {Kind::Dived,
            {"the plan, the sources and the inventory, and can end in review: dived plan.json sources.json before.json review", 3, 3,
                "review"}},
        {Kind::Recorded, {"the piece's script and its folder of sound, and can name the mix: recorded script.json sound audio.m4a", 2, 3}},
        {Kind::Deck, {"the presentation's outline and its folder: deck slides.json deck", 2, 2}},
        {Kind::Cited, {"the report and its research: cited REPORT.md sources.json", 2, 2}},
        {Kind::Brand, {"the brand's JSON file, and can name its folder, and “page” after that: brand brand.json guide page", 1, 2, "page"}},
        {Kind::Routes, {"a JSON file, a list in it, and the command that runs the program: routes app.json pages swift run Serve"}},
    };
    return forms;
}

// Takes out of the words what isn't a path. Nothing when they don't fit the kind.
static std::optional<StageCheck> taken(Kind kind, const QStringList &words, const Form &form)
{
    StageCheck check{.kind = kind, .paths = words.mid(0, 1)};
    switch (kind) {
    case Kind::Json:
        check.names = words.mid(1);
        break;
    case Kind::Words:
        check.minimum = words.value(1).toLongLong();
        if (words.size() != 2 || check.minimum < 1)
            return {};
        break;
    case Kind::Sections:
        for (const QString &name : words.mid(1).join(' ').split('|', Qt::SkipEmptyParts))
            check.names.append(Text::trimmedOfSpaces(name));
        if (check.names.isEmpty() || check.names.contains(""))
            return {};
        break;
    case Kind::Listed: {
        const qsizetype dot = words.value(1).lastIndexOf('.');
        if (words.size() != 3 || dot < 1 || dot == words[1].size() - 1)
            return {};
        check.paths = {words[0], words[2]};
        check.list = words[1].left(dot);
        check.field = words[1].mid(dot + 1);
        break;
    }
    case Kind::Routes:
        if (words.size() < 3)
            return {};
        check.list = words[1];
        check.command = words.mid(2).join(' ');
        break;
    default:
        if (form.most == 1)
            break;
        check.paths = words;
        if (form.option && words.size() == form.most + 1 && words.last() == form.option)
            check.option = check.paths.takeLast();
        if (check.paths.size() > form.most)
            return {};
    }
    return check.paths.size() < form.fewest ? std::nullopt : std::optional(check);
}

StageCheck StageChecks::parse(const QString &line)
{
    QStringList words = line.split(' ', Qt::SkipEmptyParts);
    if (words.isEmpty())
        throw Failure("an empty check");
    const QString word = words.takeFirst();
    const std::optional<Kind> kind = valueNamed<Kind>(word);
    if (!kind)
        throw Failure("there's no check called “" + word +
            "” (json, links, checklist, words, sections, listed, table, comic, lettered, film, filmed, audio, recorded, planned, dived, "
            "app, shown, used, slides, deck, connector, serves, package, packaged, research, cited, brand, plays, routes, filled, skill, "
            "blueprint, run)");
    if (kind == Kind::Run) {
        const QString command = Text::trimmedOfSpaces(Text::trimmedOfSpaces(line).mid(word.size()));
        if (command.isEmpty())
            throw Failure("“run” needs a command");
        return {.kind = Kind::Run, .command = command};
    }
    const Form form = forms().value(*kind);
    const std::optional<StageCheck> check = taken(*kind, words, form);
    if (!check)
        throw Failure("“" + line + "” needs " + form.needs);
    for (const QString &path : check->paths)
        inside(path);
    return *check;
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

QByteArray StageChecks::bytes(const QString &name, const QString &folder)
{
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
    if (const std::optional<QString> text = Files::textIfReadable(folder + '/' + name))
        return *text;
    throw Failure(name + " is missing.");
}

QStringList StageChecks::textFiles(const QString &path)
{
    if (!QFileInfo(path).isDir())
        return QFileInfo::exists(path) ? QStringList{path} : QStringList();
    static const QStringList endings{"md", "markdown", "txt", "html", "fountain"};
    QStringList files;
    QDirIterator walk(path, QDir::Files, QDirIterator::Subdirectories);
    while (walk.hasNext())
        if (const QString file = walk.next(); endings.contains(walk.fileInfo().suffix().toLower()))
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
