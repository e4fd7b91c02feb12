/*
 * Notes paid calls as lines of JSON in a workspace's usage.jsonl and sums them up again. add()
 * turns an entry into one line and appends it; entries() parses the lines back through a reader
 * that all records share, and the totals are built on its result. Writing is best effort, and
 * lines without a readable date are skipped, so sums cover what could be noted and read.
 */
#include "Records/UsageRecord.h"

#include "Formats/Dates.h"
#include "Platform/Failure.h"
#include "Platform/GrowingFiles.h"
#include "Platform/Json.h"
#include "Records/Workspace.h"

#include <algorithm>

UsageRecord UsageRecord::current()
{
    return {Workspaces::current().folder + "/usage.jsonl"};
}

// "0.0123": a plain decimal with at most six digits behind the point, never "1e-06".
static QByteArray amount(double dollars)
{
    // Six digits are written and then cut back: 0.0123 goes from "0.012300" to "0.0123", and 10
    // from "10.000000" over "10." to "10". The zeros before the point survive because the loop
    // stops at the point. A tiny negative amount rounds to "-0.000000" and ends as "0".
    QByteArray text = QByteArray::number(dollars, 'f', 6);
    while (text.endsWith('0'))
        text.chop(1);
    if (text.endsWith('.'))
        text.chop(1);
    return text == "-0" ? "0" : text;
}

static QByteArray line(const UsageEntry &entry)
{
    // The values are finished JSON texts, so they are joined below without more quoting. The map
    // sorts by key, which gives lines a fixed order of members: "agent" before "at" before "cost".
    QMap<QByteArray, QByteArray> members;
    const auto quoted = [](const QString &text) { return JsonText::compact(Json(text), JsonText::Slashes::Escaped); };
    members["at"] = quoted(Dates::written(entry.at));
    members["kind"] = quoted(entry.kind);
    members["model"] = quoted(entry.model);
    members["cost"] = amount(entry.cost);
    for (const auto &[name, text] : {std::pair("session", entry.session), {"agent", entry.agent}, {"project", entry.project}})
        if (!text.isEmpty())
            members[name] = quoted(text);
    // A call without token counts, such as one with only a price, gets none of the three members.
    // Otherwise all three are written, zeros included.
    if (entry.usage != Usage()) {
        members["input"] = QByteArray::number(entry.usage.input);
        members["cachedInput"] = QByteArray::number(entry.usage.cachedInput);
        members["output"] = QByteArray::number(entry.usage.output);
    }
    QByteArrayList pairs;
    for (const auto &[name, value] : members.asKeyValueRange())
        pairs.append('"' + name + "\":" + value);
    return '{' + pairs.join(',') + '}';
}

void UsageRecord::add(const UsageEntry &entry) const
{
    try {
        Files::makeFolder(file.section('/', 0, -2));
        Files::append(file, line(entry));
    } catch (const Failure &) {
        // What was paid for must not be lost because its cost can't be noted.
    }
}

// The reverse of line(). The date is the one member that an entry can't do without, since filters
// and days depend on it; other absent members become empty texts or zeros, which matches what
// line() leaves out.
static std::optional<UsageEntry> entry(const QByteArray &line)
{
    const std::optional<Json> read = JsonText::read(line);
    if (!read || !read->is_object())
        return {};
    const auto text = [&](const char *name) { return JsonObject::text(*read, name).value_or(QString()); };
    const auto integer = [&](const char *name) { return JsonObject::integer(*read, name).value_or(0); };
    const std::optional<QDateTime> at = Dates::read(text("at"));
    if (!at)
        return {};
    return UsageEntry{.at = *at,
        .kind = text("kind"),
        .model = text("model"),
        .session = text("session"),
        .agent = text("agent"),
        .project = text("project"),
        .usage = {.input = integer("input"), .cachedInput = integer("cachedInput"), .output = integer("output")},
        .cost = JsonObject::number(*read, "cost").value_or(0)};
}

QList<UsageEntry> UsageRecord::entries(const std::optional<QDateTime> &since) const
{
    // Static, so that it outlives the call and serves every record, told apart by file.
    static GrowingFiles<UsageEntry> logs(entry);
    QList<UsageEntry> entries = logs.entries(file);
    // Only this local list is shortened, so a later call with an earlier start still gets the
    // older entries. An entry exactly at the start is kept.
    if (since)
        entries.removeIf([&](const UsageEntry &entry) { return entry.at < *since; });
    return entries;
}

UsageRecord::Total UsageRecord::total(const std::optional<QDateTime> &since) const
{
    return total(entries(since));
}

UsageRecord::Total UsageRecord::total(const QList<UsageEntry> &entries)
{
    Total total;
    for (const UsageEntry &entry : entries)
        total = {total.count + 1, total.usage + entry.usage, total.cost + entry.cost};
    return total;
}

// An empty name leaves the entry out of totals(). Calls without an agent are still counted, under
// "plain", while those without a session or project are dropped from these groupings, whose sum
// can therefore be below total().
static QString name(const UsageEntry &entry, UsageRecord::Grouping by)
{
    switch (by) {
    case UsageRecord::Grouping::Model:
        return entry.model;
    case UsageRecord::Grouping::Agent:
        return entry.agent.isEmpty() ? "plain" : entry.agent;
    case UsageRecord::Grouping::Session:
        return entry.session;
    case UsageRecord::Grouping::Project:
        return entry.project;
    case UsageRecord::Grouping::Kind:
        return entry.kind;
    case UsageRecord::Grouping::Day:
        // Days are those of the user's clock: a call at 23:30 UTC belongs to the next day where
        // the local time is two hours ahead.
        return entry.at.toLocalTime().toString("yyyy-MM-dd");
    }
    return {};
}

QList<std::pair<QString, UsageRecord::Total>> UsageRecord::totals(Grouping by, const std::optional<QDateTime> &since) const
{
    QMap<QString, QList<UsageEntry>> groups;
    for (const UsageEntry &entry : entries(since))
        if (const QString group = name(entry, by); !group.isEmpty())
            groups[group].append(entry);
    QList<std::pair<QString, Total>> totals;
    for (const auto &[group, entries] : groups.asKeyValueRange())
        totals.append({group, total(entries)});
    // The map has sorted the groups by name, and dates written as year, month, day sort by time,
    // so reversing puts the newest day first. Other groupings go by cost, highest first, and the
    // stable sort keeps equal costs by name: a 1, b 2, c 2 becomes b, c, a.
    if (by == Grouping::Day)
        std::ranges::reverse(totals);
    else
        std::ranges::stable_sort(totals, std::greater(), [](const auto &named) { return named.second.cost; });
    return totals;
}
