#include "Sessions/Live/LiveItems.h"

#include <gtest/gtest.h>

using Event = AgentEvent;

static QStringList shown(const LiveItems &items)
{
    static const QStringList kinds{"thinking", "tool", "prompt", "reply", "notice", "summary"};
    QStringList lines;
    for (const LiveItem &item : items.rows()) {
        QStringList words = item.by + QStringList{kinds[item.kind], item.text};
        if (item.kind == LiveItem::Tool)
            words += {item.input, item.isOpen() ? "open" : *item.summary};
        lines.append(words.join('|'));
    }
    return lines;
}

TEST(LiveItems, AStreamedTextGrowsItsItemUntilSomethingElseComes)
{
    LiveItems items;
    const auto drone = [](const QString &piece) { return Event::ofAgent("ada", Event::ofDrone(2, {Event::Text{piece}})); };
    for (const Event &event : {Event{Event::Text{"a"}}, Event{Event::Text{"b"}}, Event{Event::Thinking{"x"}}, Event{Event::Text{"c"}},
             drone("d"), drone("e"), Event{Event::Text{"f"}}})
        items.show(event, {}, {}, true);
    items.show({Event::Text{"late"}}, {}, {}, false);
    EXPECT_EQ(shown(items), QStringList({"reply|ab", "thinking|x", "reply|c", "ada|drone 2|reply|de", "reply|f", "reply|late"}));
    EXPECT_EQ(items.show(Event::ofDrone(1, {Event::Status{"Reading"}}), {}, {}, true), "Reading");
    for (const Event &next : {Event{Event::Begins{}}, Event{Event::Text{"g"}}}) // what went on before them is over
        EXPECT_EQ(items.show(next, {}, {}, true), "");
}

TEST(LiveItems, AnAnswerThatBeginsAnewTakesBackWhatItHadSaid)
{
    LiveItems items;
    const QList<Event> cut{{Event::Text{"The"}}, {Event::ToolCall{"WebSearch", ""}}, {Event::Text{" answer is"}}};
    const auto show = [&](const QList<Event> &events) {
        for (const Event &event : events)
            items.show(event, {}, {}, true);
    };
    show({{Event::Begins{}}, {Event::Text{"Well. "}}, {Event::Begins{}}}); // goes on with what it said before
    show(cut);
    items.show(Event::ofDrone(1, {Event::Text{"Here"}}), {}, {}, true);
    show({{Event::Status{"Asking for it again"}}, {Event::Begins{.isAnew = true}}, {Event::Text{"The answer is 42."}}});
    EXPECT_EQ(shown(items), QStringList({"reply|Well. ", "drone 1|reply|Here", "reply|The answer is 42."}));
}

TEST(LiveItems, AResultClosesTheCallThatItBelongsTo)
{
    LiveItems items;
    const auto show = [&](const Event &event) { items.show(event, {}, {}, true); };
    const auto result = [](const QString &input) { return Event{Event::ToolResult{"Read", input, "Done", true, "output"}}; };
    show({Event::ToolCall{"Read", ""}});
    show({Event::ToolCall{"Read", "a"}});
    show({Event::ToolCall{"Read", "a"}});
    show({Event::Waited{"Read", "a", 2}});
    show({Event::Waited{"Read", "a", 3}});
    show(result("a")); // the later of the two
    show(Event::ofDrone(1, result("a"))); // none of these
    show(result("b")); // the one whose input wasn't known yet
    show({Event::Waited{"Read", "b", 1}});
    EXPECT_EQ(shown(items), QStringList({"tool|Read|b|Done", "tool|Read|a|open", "tool|Read|a|Done", "drone 1|tool|Read|a|Done"}));
    EXPECT_EQ(items.rows()[2].waited, 5);
    EXPECT_EQ(items.rows()[0].waited, 0);

    items.stopTools(2);
    EXPECT_TRUE(items.rows()[1].isOpen());
    items.stopTools(0);
    EXPECT_EQ(shown(items)[1], "tool|Read|a|Stopped");
    EXPECT_EQ(items.rows()[1].succeeded, false);
}

TEST(LiveItems, WhatIsSaidAgainKeepsItsPlaceWhenATranscriptIsShownAnew)
{
    using Role = TranscriptEntry::Role;
    LiveItems items;
    items.add({.kind = LiveItem::Prompt, .text = "Hello"});
    items.show({Event::Thinking{"Hm"}}, {}, {}, true);
    items.show({Event::Text{"Hi"}}, {}, {}, true);
    const ToolStep step{.name = "Read", .input = "a", .summary = "Done", .succeeded = true};
    items.replaceFirst(
        3, LiveItems::of({{Role::User, "Hello"}, {Role::Model, "Hi"}, {Role::User, "More"}, {Role::Model, "Sure", {}, {step}}}));
    EXPECT_EQ(shown(items), QStringList({"prompt|Hello", "reply|Hi", "prompt|More", "tool|Read|a|Done", "reply|Sure"}));
    QList<int> ids;
    for (const LiveItem &item : items.rows())
        ids.append(item.id);
    EXPECT_EQ(ids, QList<int>({0, 2, 3, 4, 5}));

    // What was folded into a summary stays in sight.
    items.replaceFirst(
        5, LiveItems::of({{Role::Summary, "Greetings"}, {Role::User, "More"}, {Role::Model, "Sure"}, {Role::User, "Go on"}}));
    EXPECT_EQ(shown(items), QStringList({"prompt|Hello", "reply|Hi", "prompt|More", "reply|Sure", "prompt|Go on"}));
    items.replaceFirst(5, LiveItems::of({{Role::Summary, "All of it"}}));
    EXPECT_EQ(items.rows().size(), 5);

    // It failed with two files, and went through with one.
    items.add({.kind = LiveItem::Prompt, .text = "Look", .files = {"/a.png", "/b.png"}});
    items.replaceFirst(6, LiveItems::of({{Role::User, "(Attached: /a.png)\n\nLook"}}));
    EXPECT_EQ(items.rows().last().files, QStringList{"/a.png"});
}

TEST(LiveItems, TellWhichFilesCameWithAPrompt)
{
    const struct {
        QString kept;
        QStringList files;
        QString text;
    } cases[] = {
        {"(Attached: /a.png)\n(Attached: /b.pdf)\n\nLook at these ", {"/a.png", "/b.pdf"}, "Look at these"},
        {"Look\n(Attached: /a.png)", {}, "Look\n(Attached: /a.png)"},
        {"(Attached: /a.png)", {"/a.png"}, ""},
    };
    for (const auto &[kept, files, text] : cases) {
        const LiveItem prompt = LiveItems::of({{TranscriptEntry::Role::User, kept}}).first();
        EXPECT_EQ(prompt.files, files);
        EXPECT_EQ(prompt.text, text);
    }
}
