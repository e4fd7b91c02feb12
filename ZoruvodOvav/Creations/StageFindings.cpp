#include "Creations/StageFindings.h"

#include "Creations/ExtensionKit.h"
#include "Creations/StagePrograms.h"
#include "Formats/Checklist.h"
#include "Formats/Documents/HTMLText.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Text.h"
#include "Web/WebAddress.h"

#include <QDir>
#include <QRegularExpression>

using Kind = StageCheck::Kind;

QList<Json> StageChecks::items(const Json &object, const QString &list)
{
    QList<Json> items;
    for (const Json &item : JsonObject::list(object, list.toUtf8().constData())) {
        if (!item.is_object())
            return {};
        items.append(item);
    }
    return items;
}

QString StageChecks::needsItems(const QString &file, const QString &list)
{
    return file + " needs a list called “" + list + "”, with at least one item.";
}

static QStringList jsonProblems(const StageCheck &check, const QString &folder)
{
    const QString &name = check.paths.first();
    const std::optional<Json> json = JsonText::read(StageChecks::bytes(name, folder));
    if (!json || !json->is_structured())
        return {name + " isn't valid JSON."};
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
    QString path = QDir::cleanPath('/' + (target.startsWith('/') ? target : page.section('/', 0, -2) + '/' + target));
    while (path.startsWith("/.."))
        path.remove(0, 3); // there is nothing above the first folder
    const QFileInfo there(folder + path);
    return there.isDir() ? QFileInfo::exists(there.filePath() + "/index.html") : there.exists();
}

QList<std::pair<QString, QString>> StageChecks::brokenLinks(const QString &folder)
{
    static const QRegularExpression links(R"((?:href|src)\s*=\s*["']([^"']+)["'])"), end("[#?]");
    QList<std::pair<QString, QString>> broken;
    for (const QString &file : textFiles(folder)) {
        if (QFileInfo(file).suffix().toLower() != "html")
            continue;
        const QString text = Files::textIfReadable(file).value_or(""), page = name(file, folder);
        for (auto found = links.globalMatch(text); found.hasNext();) {
            const QString link = found.next().captured(1), target = link.section(end, 0, 0);
            if (link.contains(':') || link.startsWith("//") || target.isEmpty())
                continue;
            const QString plain = HTMLText::decoded(target);
            if (!leadsToFile(target, page, folder) && !leadsToFile(WebAddress::decoded(plain).value_or(plain), page, folder))
                broken.append({page, link});
        }
    }
    return broken;
}

static QStringList linkProblems(const QString &folder)
{
    QStringList problems;
    for (const auto &[page, link] : StageChecks::brokenLinks(folder))
        problems.append(page + " links to " + link + ", which isn't there.");
    return problems;
}

static QStringList wordProblems(const StageCheck &check, const QString &folder)
{
    const QString &path = check.paths.first();
    const QStringList files = StageChecks::textFiles(folder + '/' + path);
    if (files.isEmpty())
        return {path + " has nothing in it yet."};
    QStringList problems;
    for (const QString &file : files)
        if (const qsizetype count = Text::words(Files::textIfReadable(file).value_or("")).size(); count < check.minimum)
            problems.append(
                QString("%1 has %2 words; it needs at least %3.").arg(StageChecks::name(file, folder)).arg(count).arg(check.minimum));
    return problems;
}

QList<std::pair<QString, QString>> StageChecks::sections(const QString &text)
{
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

static QStringList sectionProblems(const StageCheck &check, const QString &folder)
{
    const QString &file = check.paths.first();
    const auto sections = StageChecks::sections(StageChecks::text(file, folder));
    QStringList problems;
    for (const QString &name : check.names) {
        const auto found =
            std::ranges::find_if(sections, [&](const auto &section) { return section.first.compare(name, Qt::CaseInsensitive) == 0; });
        if (found == sections.end())
            problems.append(file + " needs a section called “" + name + "” (a heading on its own line: ## " + name + ").");
        else if (found->second.isEmpty())
            problems.append(file + "'s “" + name + "” section is empty.");
    }
    return problems;
}

static QStringList listedProblems(const StageCheck &check, const QString &folder)
{
    const QString &file = check.paths[0], &place = check.paths[1];
    QList<Json> items{StageChecks::object(file, folder)};
    for (const QString &key : check.list.split('.', Qt::SkipEmptyParts)) {
        QList<Json> inner;
        for (const Json &item : items)
            inner += StageChecks::items(item, key);
        items = inner;
    }
    if (items.isEmpty())
        return {StageChecks::needsItems(file, check.list)};
    QStringList problems;
    for (qsizetype at = 0; at < items.size(); ++at) {
        const QString name = JsonObject::text(items[at], check.field.toUtf8().constData()).value_or("");
        if (name.isEmpty() || !StageChecks::isInside(name))
            problems.append(
                QString("%1: item %2 of “%3” needs a “%4” (a file's name).").arg(file, QString::number(at + 1), check.list, check.field));
        else if (!QFileInfo::exists(folder + '/' + place + '/' + name))
            problems.append(place + '/' + name + " isn't there yet (it's listed in " + file + ").");
    }
    return problems;
}

static QStringList blankProblems(const QString &file, const QString &folder)
{
    QStringList blanks = ExtensionKit::blanks(StageChecks::text(file, folder));
    if (blanks.isEmpty())
        return {};
    const QString count = blanks.size() == 1 ? "a blank" : QString::number(blanks.size()) + " blanks";
    return {file + " still has " + count + " to fill in: [[" + blanks.mid(0, 8).join("]], [[") +
        "]]. Ask the user for what goes in each (in one message), or take out the sentence that needs it."};
}

bool StageChecks::isKnown(Kind kind)
{
    static const QList<Kind> known{Kind::Json, Kind::Links, Kind::Checklist, Kind::Words, Kind::Sections, Kind::Listed, Kind::Routes,
        Kind::Filled, Kind::Skill, Kind::Blueprint, Kind::Run};
    return known.contains(kind);
}

QStringList StageChecks::found(const StageCheck &check, const QString &folder)
{
    const QString path = check.paths.value(0);
    switch (check.kind) {
    case Kind::Json:
        return jsonProblems(check, folder);
    case Kind::Links:
        return linkProblems(folder + '/' + path);
    case Kind::Checklist: {
        QStringList problems = Checklist::read(text(path, folder)).problems;
        for (QString &problem : problems)
            problem.prepend(path + ": ");
        return problems;
    }
    case Kind::Words:
        return wordProblems(check, folder);
    case Kind::Sections:
        return sectionProblems(check, folder);
    case Kind::Listed:
        return listedProblems(check, folder);
    case Kind::Filled:
        return blankProblems(path, folder);
    case Kind::Skill:
        return ExtensionKit::skillProblems(path, folder);
    case Kind::Blueprint:
        return ExtensionKit::blueprintProblems(path, folder);
    case Kind::Routes:
        return routeProblems(object(path, folder), path, check.list, check.command, folder);
    case Kind::Run: {
        const std::optional<QString> problem = run(check.command, folder);
        return problem ? QStringList{"The check “" + check.command + "” failed" + (problem->isEmpty() ? "." : ": " + *problem)}
                       : QStringList();
    }
    default:
        throw Failure("This version of the harness can't do the check “" + nameOf(check.kind) +
            "”, so this stage can't be finished here: tell the user.");
    }
}
