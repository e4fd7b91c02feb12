#include "Library/Plugins/PluginRoster.h"

#include <gtest/gtest.h>

TEST(PluginItem, TellsWhatThereIsToKnow)
{
    const PluginItem skill = PluginItem::of(Skill{.name = "deep-research",
        .folder = "/srv/skills/deep-research",
        .allowRules = {"Read"},
        .unsupportedTools = {"Fax"},
        .warnings = {"Too long"}});
    EXPECT_EQ(skill.title, "Deep Research");
    EXPECT_EQ(skill.summary(), "Yours");
    EXPECT_EQ(skill.location, "/srv/skills/deep-research");
    QStringList sections;
    for (const PluginSection &section : skill.sections) {
        QStringList entries;
        for (const PluginEntry &entry : section.entries)
            entries.append(entry.title);
        sections.append(section.title + ": " + entries.join(", "));
    }
    EXPECT_EQ(sections, QStringList({"Run it yourself: /deep-research", "Allowed while in use: Read", "To put right: Too long, Fax"}));

    const PluginItem blueprint = PluginItem::of(Blueprint{.name = "site",
        .source = Blueprint::Source::Builtin,
        .stages = {{.name = "write-it", .produces = {"a", "b"}}},
        .serve = "site",
        .run = "x"});
    EXPECT_EQ(blueprint.summary(), "Built in · 1 stage");
    EXPECT_EQ(blueprint.facts.last().words, "Previewed in a browser");
    EXPECT_EQ(blueprint.sections.first().entries.first().note, "Leaves a, b");

    const PluginItem connector = PluginItem::of(Connector{.name = "mail", .title = "Mail", .tools = {{.name = "a"}}});
    EXPECT_EQ(connector.summary(), "Built in · 1 tool");
    EXPECT_EQ(connector.sections.first().entries.first().title, "a");
}
