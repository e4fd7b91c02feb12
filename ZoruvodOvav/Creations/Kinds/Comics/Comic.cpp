#include "Creations/Kinds/Comics/Comic.h"

#include "Creations/Kinds/Shared/SVGContents.h"
#include "Creations/Kinds/Shared/ScriptChecks.h"
#include "Creations/Kinds/Shared/SharedChecks.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Web/WebAddress.h"

#include <QFileInfo>

using SharedChecks::text, SharedChecks::items;

QStringList Comic::comic(const StageCheck &check, const Creation &creation)
{
    const QString &file = check.paths.first();
    return scriptProblems(StageChecks::object(file, creation.folder), file);
}

QStringList Comic::lettered(const StageCheck &check, const Creation &creation)
{
    return letteringProblems(StageChecks::object(check.paths[0], creation.folder), check.paths[1], creation.folder);
}

static QStringList lineProblems(const Json &line, const QString &place)
{
    static const QStringList spoken{"speech", "shout", "thought"}, others{"caption", "sound"};
    const QString given = text(line, "kind"), kind = given.isEmpty() ? "speech" : given;
    QStringList problems;
    if (text(line, "text").isEmpty())
        problems.append(place + " needs its “text”.");
    if (!spoken.contains(kind) && !others.contains(kind))
        problems.append(place + ": a “kind” is speech, shout, thought, caption or sound.");
    if (spoken.contains(kind) && text(line, "who").isEmpty())
        problems.append(place + " needs “who”: the one speaking.");
    return problems;
}

static QStringList panelProblems(const Json &panel, const QString &place, const ScriptChecks::Cast &cast)
{
    static const QStringList shapes{"wide", "tall", "square", "banner", "column"};
    QStringList problems;
    if (!shapes.contains(text(panel, "shape")))
        problems.append(place + " needs a “shape”: wide, tall, square, banner or column.");
    if (text(panel, "shot").isEmpty())
        problems.append(place + " needs a “shot”: what the picture shows.");
    for (const QString &name : JsonObject::texts(panel, "cast").value_or(QStringList()))
        if (!cast.voices.contains(name.toLower()))
            problems.append(place + " names " + name + ", who isn't in the cast. Add them to “cast”, or take them out of the panel's.");
    for (int number = 1; const Json &line : items(panel, "lines"))
        problems += lineProblems(line, place + ", line " + QString::number(number++));
    return problems;
}

QStringList Comic::scriptProblems(const Json &script, const QString &file)
{
    QStringList problems;
    if (text(script, "title").isEmpty())
        problems.append(file + " needs a “title”.");
    const ScriptChecks::Cast cast = ScriptChecks::castOf(script, file, "mara.png");
    problems += items(script, "cast").isEmpty()
        ? QStringList{file + " needs “cast”: a list of the characters, each with “name”, “sheet” and “look”."}
        : cast.problems;
    const QList<Json> pages = items(script, "pages");
    if (pages.isEmpty())
        problems.append(file + " needs “pages”: a list of pages, each with “file” and “panels”.");
    QSet<QString> used;
    for (int page = 1; const Json &each : pages) {
        const QString place = file + ": page " + QString::number(page++);
        problems += ScriptChecks::nameProblems(each, "file", {"svg"}, place, "01.svg");
        if (const QString name = text(each, "file"); ScriptChecks::isRepeated(name, used))
            problems.append(file + ": two pages are called " + name + '.');
        const QList<Json> panels = items(each, "panels");
        if (panels.isEmpty())
            problems.append(place + " needs “panels”: a list of its panels, in reading order.");
        for (int panel = 1; const Json &one : panels) {
            const QString panelPlace = place + ", panel " + QString::number(panel++);
            problems += ScriptChecks::nameProblems(one, "file", ScriptChecks::pictures, panelPlace, "01-1.png");
            if (const QString name = text(one, "file"); ScriptChecks::isRepeated(name, used))
                problems.append(file + ": two panels are called " + name + '.');
            problems += panelProblems(one, panelPlace, cast);
        }
    }
    return StageChecks::limited(problems);
}

// Letters and digits alone, so that it doesn't matter where a line breaks on the page.
static QString plain(const QString &text)
{
    QString plain;
    for (const uint letter : text.toLower().toUcs4())
        if (QChar::isLetterOrNumber(letter) || QChar::isMark(letter))
            plain += QString::fromUcs4(reinterpret_cast<const char32_t *>(&letter), 1);
    return plain;
}

namespace {

// A page as it is drawn, with what it is called in sentences.
struct Page {
    QString label;
    QStringList problems{};
    QStringList pictures{}; // the names of those that it shows, in small letters
    std::optional<QString> lettering{}; // nothing when it can't be drawn
};

}

static void follow(Page &page, const QString &link, const QString &folder)
{
    if (link.startsWith("data:"))
        page.problems.append(page.label +
            " has a picture embedded in it: link to the panel's file instead (href=\"../panels/…\"); the harness embeds them at the end.");
    else if (link.contains(':') || link.startsWith('/'))
        page.problems.append(page.label + " links to " + link + ": a page shows only this comic's own pictures, by relative path.");
    else if (const QFileInfo there(folder + '/' + WebAddress::decoded(link).value_or(link)); !link.isEmpty() && there.exists())
        page.pictures.append(there.fileName().toLower());
    else if (!link.isEmpty())
        page.problems.append(page.label + " links to " + link + ", which isn't there.");
}

static Page pageOf(const QString &label, const QString &file)
{
    Page page{label};
    std::optional<QByteArray> drawing;
    try {
        drawing = Files::read(file);
    } catch (const Failure &) {
    }
    if (!drawing)
        return {label, {label + " isn't there yet."}};
    const SVGContents contents = SVGContents::read(*drawing);
    if (contents.problem)
        return {label, {label + " isn't well-formed XML, so nothing can draw it: " + *contents.problem}};
    if (!contents.isDrawn || !contents.hasViewBox)
        return {label,
            {label + " must be an <svg> with a viewBox (the page's size)" +
                (contents.hasViewBox && !contents.isDrawn ? " and xmlns=\"http://www.w3.org/2000/svg\"." : ".")}};
    if (contents.holdsOthers)
        page.problems.append(label + " has a <script> or <foreignObject> in it: a page is shapes, pictures and text only.");
    for (const QString &link : contents.pictures)
        follow(page, link, QFileInfo(file).path());
    page.lettering = plain(contents.texts.join(' '));
    return page;
}

static QStringList missingFrom(const Page &page, const Json &panel, int number)
{
    QStringList problems;
    if (const std::optional<QString> picture = JsonObject::text(panel, "file"); picture && !page.pictures.contains(picture->toLower()))
        problems.append(
            QString("%1 doesn't show panel %2: place it with <image href=\"../panels/").arg(page.label).arg(number) + *picture + "\" …>.");
    for (const Json &line : items(panel, "lines"))
        if (const std::optional<QString> words = JsonObject::text(line, "text"); words && !page.lettering->contains(plain(*words)))
            problems.append(QString("%1 is missing a line of panel %2: “").arg(page.label).arg(number) + *words + "”. Letter it as " +
                *words + ", word for word (or change the script first).");
    return problems;
}

QStringList Comic::letteringProblems(const Json &script, const QString &pages, const QString &folder)
{
    QStringList problems;
    for (const Json &each : items(script, "pages")) {
        const QString name = JsonObject::text(each, "file").value_or("");
        if (name.isEmpty() || !StageChecks::isInside(name))
            continue; // the check of the script says so
        const Page page = pageOf(pages + '/' + name, folder + '/' + pages + '/' + name);
        problems += page.problems;
        if (!page.lettering)
            continue;
        for (int number = 1; const Json &panel : items(each, "panels"))
            problems += missingFrom(page, panel, number++);
    }
    return StageChecks::limited(problems);
}
