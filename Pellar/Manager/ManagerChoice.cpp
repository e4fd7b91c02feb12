/*
 * Keeps the fixed table of the window's sections and their tabs, and works out from a user's
 * choice which tab and row hold now. The choice remembers only IDs and rows in two maps; tab()
 * resolves the first against the table, and row() looks in the second under the tab that this
 * gives. The tab IDs made here are the ones that ManagerDesk compares with to pick a page.
 */
#include "Manager/ManagerChoice.h"

#include <algorithm>

// Built once, on the first call, and never changed afterwards. So pointers and references into it
// stay valid, which named(), tab() and their callers rely on.
const QList<ManagerSection> &ManagerSection::all()
{
    static const QList<ManagerSection> all = [] {
        QList<ManagerSection> all{{.id = "organization",
                                      .name = "Organization",
                                      .symbol = "point.3.connected.trianglepath.dotted",
                                      .tabs = {{"", "Tree", "list.bullet.indent", "Who answers to whom, from you down."},
                                          {"", "Teams", "person.3.fill", "Each team at a glance: who leads it and who's on it."},
                                          {"", "Roles", "person.text.rectangle", "Everyone by what they do."}}},
            {.id = "operations",
                .name = "Operations",
                .symbol = "arrow.triangle.branch",
                .tabs = {{"", "Flow", "arrow.triangle.swap", "The projects' tasks by how far along each is."},
                    {"", "Active", "bolt.fill", "The chats in use now, and what's waiting on you."},
                    {"", "Schedule", "calendar", "The routines by when each is next due."}}},
            {.id = "delegate",
                .name = "Delegate",
                .symbol = "paperplane.fill",
                .tabs = {{"", "New Request", "square.and.pencil", "Hand work to your Chief of Staff, a team or an agent."},
                    {"", "In Progress", "hourglass", "The chats an agent is working in, or waiting on you in."},
                    {"", "Done", "checkmark.circle", "The chats of the past week that have been answered."}}},
            {.id = "projects",
                .name = "Projects",
                .symbol = "folder.fill",
                .tabs = {{"", "Active", "play.circle", "The projects under way."},
                    {"", "Planned", "clock", "Projects that are agreed but not begun."},
                    {"", "Archive", "archivebox", "Finished projects, kept for what was made and decided in them."}}},
            {.id = "reports",
                .name = "Reports",
                .symbol = "chart.bar.fill",
                .tabs = {{"", "Summary", "doc.text", "What was spent and done, and how things stand now."},
                    {"", "Spending", "dollarsign.circle", "What the work has cost: by agent, by project and by day."},
                    {"", "Activity", "waveform.path.ecg", "What the workspace's chats did, the latest first."}}}};
        // "operations" and "Flow" make "operations.Flow". A tab's name is thus part of its ID:
        // renaming one here means changing the comparisons in ManagerDesk and ManagerPlace too.
        for (ManagerSection &section : all)
            for (ManagerTab &tab : section.tabs)
                tab.id = section.id + '.' + tab.name;
        return all;
    }();
    return all;
}

const ManagerSection *ManagerSection::named(const QString &id)
{
    const auto found = std::ranges::find(all(), id, &ManagerSection::id);
    return found == all().end() ? nullptr : &*found;
}

// The section must be one from the table, as it is used without a check for null. Where no known
// tab is remembered the first one counts: "projects" alone gives "projects.Active".
const ManagerTab &ManagerChoice::tab() const
{
    const QList<ManagerTab> &all = ManagerSection::named(section)->tabs;
    const auto chosen = std::ranges::find(all, tabs.value(section), &ManagerTab::id);
    return chosen == all.end() ? all.first() : *chosen;
}

// Looks under the ID of the resolved tab, so a row is found even when its tab was never chosen but
// is merely the first.
std::optional<ManagerRow> ManagerChoice::row() const
{
    const auto row = rows.find(tab().id);
    return row == rows.end() ? std::nullopt : std::optional(*row);
}
