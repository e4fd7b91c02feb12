#include "Window/Toolbar/PanelPages.h"

#include "AIs/Keys/KeyHealth.h"
#include "Account/CloudAccount.h"
#include "Platform/Preferences.h"

using namespace ToolbarPanel;

namespace {

struct Page {
    ToolbarPanel::Value panel;
    const char *title;
    bool (*isThere)(const PanelPages &pages) = nullptr; // without one, it always is
};

}

// In the order of their tabs. The panel's own view shows the page of each title.
static constexpr Page pages[] = {
    {Activity, "Active"},
    {Activity, "Routines"},
    {Inbox, "Awaiting"},
    {Inbox, "Archive"},
    {Models, "My AIs"},
    {Models, "Pellar Cloud", [](const PanelPages &) { return CloudAccount::shared().isOffered(); }},
    {Models, "Remote AIs"},
    {Models, "Local AIs", [](const PanelPages &) { return Preferences::shared().flag("showsLocalModels"); }},
    {Finances, "Token Usage"},
    {Servers, "Local Servers"},
    {Servers, "Remote Servers", [](const PanelPages &) { return Preferences::shared().flag("showsRemoteServers"); }},
    {Settings, "General"},
    {Settings, "Appearance"},
    {Settings, "Permissions"},
    {Settings, "Update"},
    {Settings, "Testing", [](const PanelPages &pages) { return pages.showsTesting(); }},
};

PanelPages::PanelPages()
{
    connect(&Preferences::shared(), &Preferences::changed, this, &PanelPages::look);
    look();
}

void PanelPages::look()
{
    QList<PanelTabs> now(Settings + 1);
    for (const Page &page : pages)
        if (!page.isThere || page.isThere(*this))
            now[page.panel].titles += page.title;
    for (qsizetype panel = 0; panel < now.size(); ++panel) {
        const QString before = all().value(panel).page;
        now[panel].page = now[panel].titles.contains(before) ? before : now[panel].titles.value(0);
    }
    set_all(now);
}

void PanelPages::turn(ToolbarPanel::Value panel, const QString &page)
{
    QList<PanelTabs> now = all();
    if (now[panel].titles.contains(page))
        now[panel].page = page;
    set_all(now);
}

void PanelPages::enter(ToolbarPanel::Value panel)
{
    if (showsTesting_ && panel != Settings) {
        showsTesting_ = false;
        look();
    }
    if (panel == Models && !KeyHealth::shared().troubles().isEmpty())
        turn(Models, "Remote AIs");
}

void PanelPages::toggleTesting()
{
    showsTesting_ = !showsTesting_;
    look();
    turn(Settings, showsTesting_ ? "Testing" : "General");
}
