/*
 * Checks a research, a JSON object with sources and findings, and a report that cites those
 * sources by id, then writes the numbered source list below the report. The research is read in
 * order, sources before findings, because findings are held against the ids collected from the
 * sources. The citation check and the writing of the list share two helpers, one that reads the
 * sources by id and one that cuts the old list off, so both agree on which ids exist and where the
 * report ends.
 */
#include "Creations/Kinds/Report/Report.h"

#include "Creations/Kinds/Shared/SharedChecks.h"
#include "Formats/Frontmatter.h"
#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Platform/Text.h"

#include <QRegularExpression>
#include <QUrl>

using SharedChecks::text;

// The separator matters to citationProblems, which replaces ", " to put each number in its own
// brackets.
static QString joined(const QList<qint64> &numbers)
{
    QStringList texts;
    for (const qint64 number : numbers)
        texts.append(QString::number(number));
    return texts.join(", ");
}

namespace {

// Holds the findings of a research against its sources.
class ResearchCheck {
public:
    // Takes the research by reference, so it must outlive the check. The initialiser of start_
    // reads the parameter, as file_ is declared after it and isn't set yet at that point.
    ResearchCheck(const Json &research, const QString &file) : research_(research), start_(file + ": "), file_(file) { }

    QStringList problems();

private:
    void checkSource(const Json &source, qsizetype number);
    void checkFinding(const Json &finding, qsizetype number);
    void checkUse();

    const Json &research_;
    const QString start_, file_;
    // False once the source is read, true once a finding cites it. The map is sorted, so messages
    // list ids in ascending order.
    QMap<qint64, bool> isUsed_; // each source, by its number
    QStringList problems_;
};

}

void ResearchCheck::checkSource(const Json &source, qsizetype number)
{
    static const QStringList kinds{"primary", "secondary", "data", "opinion"};
    const QString title = text(source, "title"), url = text(source, "url"), kind = text(source, "kind"),
                  label =
                      start_ + "source " + QString::number(number) + (title.isEmpty() ? QString() : " (“" + Text::first(title, 40) + "”)");
    const qint64 id = JsonObject::integer(source, "id").value_or(0);
    // A missing id becomes 0 and ends the check here, since there is no number to enter the source
    // under.
    if (id < 1) {
        problems_.append(label + " needs an “id”: its number, as the report cites it.");
        return;
    }
    if (isUsed_.contains(id))
        problems_.append(start_ + "two sources have the id " + QString::number(id) + '.');
    // Entered before the other checks, so a source that lacks a title or url is still known to the
    // findings that cite it.
    isUsed_[id] = false;
    if (title.isEmpty())
        problems_.append(start_ + "source " + QString::number(id) + " needs a “title”.");
    // Either place is enough, but a url that is given must have a scheme that begins with http,
    // even beside a document. An address without a scheme is reported.
    if (url.isEmpty() && text(source, "document").isEmpty())
        problems_.append(label + " needs where a reader finds it: a “url”, or a “document” in a knowledge bundle (bundle/file.md).");
    else if (!url.isEmpty() && !QUrl(url).scheme().startsWith("http"))
        problems_.append(label + "'s url (“" + Text::first(url, 60) + "”) isn't a web address.");
    // The kind is optional, but once given it must match in small letters: "Primary" is reported.
    if (!kind.isEmpty() && !kinds.contains(kind))
        problems_.append(label + "'s kind is “" + kind + "”; it's one of " + kinds.join(", ") + '.');
}

void ResearchCheck::checkFinding(const Json &finding, qsizetype number)
{
    static const QStringList confidences{"high", "medium", "low"};
    const QString label = start_ + "finding " + QString::number(number), confidence = text(finding, "confidence");
    if (text(finding, "claim").isEmpty())
        problems_.append(label + " needs its “claim”: one sentence that could be wrong.");
    // One element that isn't an integer empties the whole list, so the finding is then reported as
    // having no sources.
    const QList<qint64> sources = SharedChecks::numbers(finding, "sources");
    QList<qint64> unknown;
    for (const qint64 source : sources) {
        // Asks before it writes, because the [] of the map would enter an unknown id as if it were
        // a source.
        if (isUsed_.contains(source))
            isUsed_[source] = true;
        else
            unknown.append(source);
    }
    if (sources.isEmpty())
        problems_.append(label + " needs the “sources” it rests on, by id. A claim nothing supports is a gap: put it in “gaps”.");
    else if (!unknown.isEmpty())
        problems_.append(
            label + " cites " + joined(unknown) + (unknown.size() == 1 ? ", which isn't a source." : ", which aren't sources."));
    if (!confidence.isEmpty() && !confidences.contains(confidence))
        problems_.append(label + "'s confidence is “" + confidence + "”; it's high, medium or low.");
}

void ResearchCheck::checkUse()
{
    // With sources 1, 2 and 3 and findings that cite 1 and 3, only 2 is still false, and the
    // sentence names source 2.
    const QList<qint64> unused = isUsed_.keys(false);
    if (!unused.isEmpty())
        problems_.append(start_ + "no finding rests on source" + (unused.size() == 1 ? " " : "s ") + joined(unused) +
            ". Take out what the research doesn't use.");
}

// Meant for one call per object, as problems_ and isUsed_ keep what a call has put in them.
QStringList ResearchCheck::problems()
{
    if (text(research_, "question").isEmpty())
        problems_.append(file_ + " needs the “question” the report answers.");
    // A list with an entry that isn't an object comes back empty, and is reported like a missing
    // one.
    const QList<Json> sources = SharedChecks::items(research_, "sources"), findings = SharedChecks::items(research_, "findings");
    if (sources.size() < 2)
        problems_.append(file_ + " needs “sources”: at least two, so no claim rests on one voice alone.");
    for (qsizetype at = 0; at < sources.size(); ++at)
        checkSource(sources[at], at + 1);
    if (findings.isEmpty())
        problems_.append(file_ + " needs “findings”: what the sources establish, each a “claim” with the “sources” it rests on.");
    for (qsizetype at = 0; at < findings.size(); ++at)
        checkFinding(findings[at], at + 1);
    // Without findings every source would count as unused, which would only repeat the problem
    // reported above.
    if (!findings.isEmpty())
        checkUse();
    return StageChecks::limited(problems_);
}

QStringList Report::researchProblems(const Json &research, const QString &file)
{
    return ResearchCheck(research, file).problems();
}

QStringList Report::checkResearch(const StageCheck &check, const Creation &creation)
{
    const QString &file = check.paths[0];
    return researchProblems(StageChecks::object(file, creation.folder), file);
}

// The last of several with the same number counts.
static QMap<qint64, Json> sourcesOf(const Json &research)
{
    // Sources without an integer id are left out. The order of the map is the order of the list
    // that withSources writes.
    QMap<qint64, Json> sources;
    for (const Json &source : SharedChecks::items(research, "sources"))
        if (const std::optional<qint64> id = JsonObject::integer(source, "id"))
            sources[*id] = source;
    return sources;
}

// The report without the numbered list that was put below it. All else belongs to the report: what somebody wrote behind the list, and a
// section of its own by that name.
static QString bodyOf(QString report)
{
    // The first alternative takes the heading with one or more entries, each a line that begins
    // with a number in brackets, followed by a space or the line's end. A “## Sources” followed by
    // prose doesn't match and stays. The second takes a bare heading at the very end, which is
    // what withSources writes when there are no sources.
    static const QRegularExpression list(R"(\n+## Sources(?:\s*\n\[\d+\](?: [^\n]*)?(?=\n|\z))+|\n+## Sources\s*\z)");
    return report.remove(list);
}

QList<qint64> Report::citations(const QString &text)
{
    // Takes one number or several with commas or dashes between them: "[2, 5]" and "[2–5]" both
    // give 2 and 5. The lookahead at the end leaves out Markdown links, whose bracket is followed
    // by a parenthesis.
    static const QRegularExpression citation(R"(\[(\d+(?:\s*[,–-]\s*\d+)*)\](?!\())"), number(R"(\d+)");
    QList<qint64> numbers;
    for (auto found = citation.globalMatch(text); found.hasNext();)
        for (auto digits = number.globalMatch(found.next().captured(1)); digits.hasNext();) {
            // Digits too long for 64 bits fail to convert and are dropped, where the bare result
            // would be a citation of 0.
            bool isNumber = false;
            if (const qint64 value = digits.next().captured().toLongLong(&isNumber); isNumber)
                numbers.append(value);
        }
    return numbers;
}

QStringList Report::citationProblems(const QString &report, const Json &research, const QString &name, const QString &file)
{
    // The list below the report has to go first: it holds the number of each source in brackets,
    // so every source would look cited.
    const QList<qint64> all = citations(bodyOf(report)), known = sourcesOf(research).keys();
    QSet<qint64> cited(all.begin(), all.end());
    // Returns alone, as otherwise each source would be reported as uncited too.
    if (cited.isEmpty())
        return {name + " cites nothing yet: put the number of the source a statement rests on after it, in square brackets ([1], [2, 5])."};
    QStringList problems;
    QList<qint64> uncited = known, unknown = cited.values();
    uncited.removeIf([&](qint64 number) { return cited.contains(number); });
    unknown.removeIf([&](qint64 number) { return known.contains(number); });
    // A set has no fixed order, so without this the same report could give differently ordered
    // sentences. The uncited ones come sorted from the map.
    std::ranges::sort(unknown);
    // Unknown 7 and 9 are joined as "7, 9", become "7], [9" and end up as "[7], [9]".
    if (!unknown.isEmpty())
        problems.append(name + " cites [" + joined(unknown).replace(", ", "], [") +
            (unknown.size() == 1 ? "], which isn't a source in " : "], which aren't sources in ") + file + '.');
    if (!uncited.isEmpty())
        problems.append(name + " never cites source" + (uncited.size() == 1 ? " " : "s ") + joined(uncited) + " of " + file + ": cite " +
            (uncited.size() == 1 ? "it" : "each") + " where the report rests on it, or take it out of " + file + '.');
    return problems;
}

QStringList Report::checkCitations(const StageCheck &check, const Creation &creation)
{
    // The stage must give two paths: the report first, then the research.
    const QString &name = check.paths[0], &file = check.paths[1];
    const QString report = StageChecks::text(name, creation.folder);
    return citationProblems(report, StageChecks::object(file, creation.folder), name, file);
}

// As one line: a line break in it could begin a heading.
static QString paragraphOf(qint64 id, const Json &source)
{
    const auto line = [&](const char *key) { return Frontmatter::oneLine(text(source, key)); };
    const QString title = line("title"), url = line("url");
    QStringList facts{line("publisher"), line("date")};
    // Leaves no stray comma when the publisher or the date is missing.
    facts.removeAll("");
    // A title that ends in a full stop or question mark gets no second stop. The number in
    // brackets and the space after it must stay as they are, since bodyOf knows an entry by them.
    return '[' + QString::number(id) + "] " + title + (title.endsWith('.') || title.endsWith('?') ? " " : ". ") +
        (facts.isEmpty() ? QString() : facts.join(", ") + ". ") + (url.isEmpty() ? "Knowledge bundle document " + line("document") : url);
}

QString Report::withSources(const QString &report, const Json &research)
{
    QStringList paragraphs;
    for (const auto &[id, source] : sourcesOf(research).asKeyValueRange())
        paragraphs.append(paragraphOf(id, source));
    // The old list goes before the new one is added, so repeated runs replace it and don't pile up
    // lists. Trimming keeps the blank lines from growing.
    return bodyOf(report).trimmed() + "\n\n## Sources\n\n" + paragraphs.join("\n\n") + '\n';
}

void Report::cite(const StageStep &step, const Creation &creation)
{
    const QString file = creation.folder + '/' + step.words[0];
    const std::optional<QString> report = Files::textIfReadable(file);
    const std::optional<Json> research = JsonText::read(Files::textIfReadable(creation.folder + '/' + step.words[1]).value_or("").toUtf8());
    // Unless both files can be read and the research is an object, the report is left as it
    // stands.
    if (report && research && research->is_object())
        Files::write(file, withSources(*report, *research).toUtf8());
}
