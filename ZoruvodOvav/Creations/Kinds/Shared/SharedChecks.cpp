/*
 * Holds the checks that several kinds of creations share, and the JSON readers they build on. A
 * check takes its paths, names and limits from the stage, reads files in the creation's folder and
 * returns a sentence for each problem; an empty list means it passed. The readers turn malformed
 * lists into empty ones, so callers handle missing and malformed input in one place. Most of the
 * work is on files, while the check of routes asks a running program over HTTP.
 */
#include "Creations/Kinds/Shared/SharedChecks.h"

#include "Creations/Kinds/Extensions/ExtensionKit.h"
#include "Creations/Services.h"
#include "Creations/StagePrograms.h"
#include "Formats/Checklist.h"
#include "Formats/Documents/HTMLText.h"
#include "Formats/Words.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Platform/Text.h"
#include "Web/HTTP.h"
#include "Web/WebAddress.h"

#include <QDir>
#include <QRegularExpression>

QList<Json> SharedChecks::items(const Json &object, const QString &list)
{
    QList<Json> items;
    for (const Json &item : JsonObject::list(object, list.toUtf8().constData())) {
        // One entry that isn't an object voids the whole list, so callers never work with part of
        // it and positions in messages stay true.
        if (!item.is_object())
            return {};
        items.append(item);
    }
    return items;
}

QString SharedChecks::text(const Json &object, const char *name)
{
    // Text of nothing but spaces comes back empty and so counts as missing.
    return JsonObject::text(object, name).value_or("").trimmed();
}

QList<qint64> SharedChecks::numbers(const Json &object, const char *list)
{
    QList<qint64> numbers;
    for (const Json &element : JsonObject::list(object, list)) {
        // The element is wrapped in an object because JsonObject::integer reads a named field.
        const std::optional<qint64> number = JsonObject::integer(Json{{"number", element}}, "number");
        // All or nothing: a list that is partly numbers comes back empty.
        if (!number)
            return {};
        numbers.append(*number);
    }
    return numbers;
}

QString SharedChecks::needsItems(const QString &file, const QString &list)
{
    return file + " needs a list called “" + list + "”, with at least one item.";
}

QStringList SharedChecks::json(const StageCheck &check, const Creation &creation)
{
    const QString &name = check.paths.first();
    const std::optional<Json> json = JsonText::read(StageChecks::bytes(name, creation.folder));
    // Only objects and arrays pass; a bare number or string gets the same sentence as broken JSON.
    if (!json || !json->is_structured())
        return {name + " isn't valid JSON."};
    // Without required names an array is fine too. With them it must be an object, as keys are
    // looked up below.
    if (check.names.isEmpty())
        return {};
    if (!json->is_object())
        return {name + " must be a JSON object with " + check.names.join(", ") + '.'};
    QStringList problems;
    for (const QString &key : check.names)
        if (!json->contains(key.toStdString()))
            problems.append(name + " needs “" + key + "”.");
    return problems;
}

// Whether a browser that shows the page finds something there. `page` and `target` are paths inside the folder of pages.
static bool leadsToFile(const QString &target, const QString &page, const QString &folder)
{
    // A target that begins with a slash starts at the folder of pages, others at the page's own
    // folder. From "guide/a.html", "../b.html" becomes "/guide/../b.html" and then "/b.html".
    QString path = QDir::cleanPath('/' + (target.startsWith('/') ? target : page.section('/', 0, -2) + '/' + target));
    while (path.startsWith("/.."))
        path.remove(0, 3); // there is nothing above the first folder
    const QFileInfo there(folder + path);
    // A link to a folder holds only if an index.html lies in it.
    return there.isDir() ? QFileInfo::exists(there.filePath() + "/index.html") : there.exists();
}

QList<std::pair<QString, QString>> SharedChecks::brokenLinks(const QString &folder)
{
    static const QRegularExpression links(R"((?:href|src)\s*=\s*["']([^"']+)["'])"), end("[#?]");
    QList<std::pair<QString, QString>> broken;
    for (const QString &file : StageChecks::textFiles(folder, folder)) {
        if (QFileInfo(file).suffix().toLower() != "html")
            continue;
        const QString text = Files::textIfReadable(file).value_or(""), page = StageChecks::name(file, folder);
        for (auto found = links.globalMatch(text); found.hasNext();) {
            // The file is looked for without its query or fragment, but the message shows the link
            // as the page has it.
            const QString link = found.next().captured(1), target = link.section(end, 0, 0);
            // Skips what has a scheme, such as https: or mailto:, addresses that begin with two
            // slashes, and links within the page itself, such as "#top", whose target is empty.
            if (link.contains(':') || link.startsWith("//") || target.isEmpty())
                continue;
            const QString plain = HTMLText::decoded(target);
            // Tried as written first, then with HTML entities and percent signs decoded, so a file
            // whose name really contains "%20" is found as well as one with a space. If the
            // percent signs can't be decoded, the text without entities is used.
            if (!leadsToFile(target, page, folder) && !leadsToFile(WebAddress::decoded(plain).value_or(plain), page, folder))
                broken.append({page, link});
        }
    }
    return broken;
}

QStringList SharedChecks::links(const StageCheck &check, const Creation &creation)
{
    QStringList problems;
    for (const auto &[page, link] : brokenLinks(creation.folder + '/' + check.paths.first()))
        problems.append(page + " links to " + link + ", which isn't there.");
    return problems;
}

QStringList SharedChecks::checklist(const StageCheck &check, const Creation &creation)
{
    const QString &file = check.paths.first();
    QStringList problems = Checklist::read(StageChecks::text(file, creation.folder)).problems;
    for (QString &problem : problems)
        problem.prepend(file + ": ");
    return problems;
}

QStringList SharedChecks::words(const StageCheck &check, const Creation &creation)
{
    const QString &path = check.paths.first();
    const QStringList files = StageChecks::textFiles(creation.folder + '/' + path, creation.folder);
    if (files.isEmpty())
        return {path + " has nothing in it yet."};
    QStringList problems;
    for (const QString &file : files)
        if (const qsizetype count = Words::written(Files::textIfReadable(file).value_or("")).size(); count < check.minimum)
            problems.append(QString("%1 has %2 words; it needs at least %3.")
                                .arg(StageChecks::name(file, creation.folder))
                                .arg(count)
                                .arg(check.minimum));
    return problems;
}

QList<std::pair<QString, QString>> SharedChecks::sectionsOf(const QString &text)
{
    // The whole line must be a heading: one to six signs, then a space. Closing signs are dropped,
    // so "## Risks ##" is called "Risks".
    static const QRegularExpression heading(QRegularExpression::anchoredPattern(R"(#{1,6}\s+(.+?)\s*#*\s*)"));
    QList<std::pair<QString, QString>> sections;
    for (const QString &line : text.split('\n')) {
        if (const QRegularExpressionMatch match = heading.match(line); match.hasMatch())
            sections.append({match.captured(1), ""});
        else if (!sections.isEmpty())
            sections.last().second += line + '\n';
    }
    for (auto &[name, body] : sections)
        body = body.trimmed();
    return sections;
}

QStringList SharedChecks::sections(const StageCheck &check, const Creation &creation)
{
    const QString &file = check.paths.first();
    const auto sections = sectionsOf(StageChecks::text(file, creation.folder));
    QStringList problems;
    for (const QString &name : check.names) {
        // Large and small letters don't matter, and the first section with the name decides.
        const auto found =
            std::ranges::find_if(sections, [&](const auto &section) { return section.first.compare(name, Qt::CaseInsensitive) == 0; });
        if (found == sections.end())
            problems.append(file + " needs a section called “" + name + "” (a heading on its own line: ## " + name + ").");
        else if (found->second.isEmpty())
            problems.append(file + "'s “" + name + "” section is empty.");
    }
    return problems;
}

QStringList SharedChecks::listed(const StageCheck &check, const Creation &creation)
{
    const QString &file = check.paths[0], &place = check.paths[1];
    QList<Json> items{StageChecks::object(file, creation.folder)};
    // Each part of the dotted path opens that list in all items found so far: "chapters.scenes"
    // takes the chapters of the object, then the scenes of all chapters in one list.
    for (const QString &key : check.list.split('.', Qt::SkipEmptyParts)) {
        QList<Json> inner;
        for (const Json &item : items)
            inner += SharedChecks::items(item, key);
        items = inner;
    }
    if (items.isEmpty())
        return {needsItems(file, check.list)};
    QStringList problems;
    for (qsizetype at = 0; at < items.size(); ++at) {
        const QString name = JsonObject::text(items[at], check.field.toUtf8().constData()).value_or("");
        // The name is tested before it is joined to a path. Positions count through the merged
        // list: with two scenes in the first chapter, item 4 is the second scene of the second
        // chapter.
        if (name.isEmpty() || !StageChecks::isInside(name))
            problems.append(
                QString("%1: item %2 of “%3” needs a “%4” (a file's name).").arg(file, QString::number(at + 1), check.list, check.field));
        else if (!QFileInfo::exists(creation.folder + '/' + place + '/' + name))
            problems.append(place + '/' + name + " isn't there yet (it's listed in " + file + ").");
    }
    return problems;
}

QStringList SharedChecks::filled(const StageCheck &check, const Creation &creation)
{
    const QString &file = check.paths.first();
    const QStringList blanks = ExtensionKit::blanks(StageChecks::text(file, creation.folder));
    if (blanks.isEmpty())
        return {};
    // The count covers all blanks, though only the first eight are named below.
    const QString count = blanks.size() == 1 ? "a blank" : QString::number(blanks.size()) + " blanks";
    return {file + " still has " + count + " to fill in: [[" + blanks.mid(0, 8).join("]], [[") +
        "]]. Ask the user for what goes in each (in one message), or take out the sentence that needs it."};
}

// What is wrong with the answer to a GET, behind its path.
static std::optional<QString> problemAt(const QUrl &url, bool isPage)
{
    if (!url.isValid())
        return "got no answer.";
    try {
        const HTTPResponse answer = HTTP::session().send({.url = url, .whole = std::chrono::seconds(60)});
        if (!answer.isSuccess())
            return "answered " + QString::number(answer.status) + ": " + Text::first(answer.text(), 200);
        const QString type = answer.header("Content-Type");
        // Looks for the type within the header, as a charset often follows it.
        if (isPage && !type.contains("text/html"))
            return "is listed as a page but answered " + (type.isEmpty() ? "with no Content-Type" : type) + ": a page is text/html.";
        return {};
    } catch (const TransportFailure &) {
        return "got no answer.";
    }
}

QStringList SharedChecks::routes(const StageCheck &check, const Creation &creation)
{
    const QString &file = check.paths.first(), &folder = creation.folder, name = folder.section('/', -1);
    const QList<Json> routes = items(StageChecks::object(file, folder), check.list);
    // Returns before the program is asked for, as there would be nothing to request from it.
    if (routes.isEmpty())
        return {needsItems(file, check.list)};
    // The address loses its last character because each path brings its own leading slash.
    const QString address = Services::program(check.command, folder, name, name, StageChecks::runLimit).address.chopped(1);
    QStringList problems;
    for (const Json &route : routes) {
        // A route without a method counts as GET. Other methods, and paths with a placeholder such
        // as "/users/:id" or "/users/{id}", are passed over without a problem.
        const QString method = JsonObject::text(route, "method").value_or("GET"), path = JsonObject::text(route, "path").value_or("");
        if (method.toUpper() != "GET" || !path.startsWith('/') || path.contains(':') || path.contains('{')) // it names a value
            continue;
        // Only the routes of a list called "pages" must answer with HTML.
        if (const std::optional<QString> problem = problemAt(QUrl(address + path), check.list == "pages"))
            problems.append("GET " + path + ' ' + *problem);
    }
    return problems;
}

QStringList SharedChecks::run(const StageCheck &check, const Creation &creation)
{
    const std::optional<QString> problem = StageChecks::run(check.command, creation.folder);
    // No value means the command passed. An empty text is still a failure, one with nothing to
    // add, so the sentence just ends.
    return problem ? QStringList{"The check “" + check.command + "” failed" + (problem->isEmpty() ? "." : ": " + *problem)} : QStringList();
}
