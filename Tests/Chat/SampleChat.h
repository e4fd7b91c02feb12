#pragma once

#include "Chat/Transcript/ChatLines.h"
#include "Permissions/Approvals.h"
#include "Records/Agent.h"

// A conversation with every kind of line in it, for pictures and measurements.
namespace SampleChat {

inline const char *const report =
    R"(**The launch page is ready to look at.** It loads in under a second, and every picture on it has its words. Two things still wait for you ([example.com](https://example.com)).

## What changed

The page now opens with the *three questions* that visitors ask most. ~~The old slider~~ is gone, and `index.html` holds what it needs:

- The first picture loads with the page, all others when they come into view.
- Prices are read from **prices.csv**, so nobody has to type them twice.
  1. The table below is made from it.
  2. A wrong row is left out and named.

| Plan | Seats | A month |
|:-----|:-----:|--------:|
| Starter | 1 | 0 € |
| Team | up to 12 | 49 € |
| Studio, with everything that a larger office needs | unlimited | 180 € |

### How it is built

```python
def price(plan: str) -> int:
    # Cents, or nothing when the plan isn't sold any more.
    return PRICES.get(plan, 0)
```

> We said that we would rather leave something out than explain it.

**Note:** the imprint still names the old address.

**What comes next**

Say the word, and I put it [online](https://example.com/preview).)";

inline QList<ChatLine> lines()
{
    const QDateTime now = QDateTime::currentDateTime();
    const auto tool = [&](int id, const QString &label, const QString &input, const QString &summary, bool succeeded) {
        return LiveItem{.id = id,
            .kind = LiveItem::Tool,
            .text = label,
            .at = now.addSecs(id - 600),
            .input = input,
            .summary = summary,
            .succeeded = succeeded};
    };
    const ChatActivity done{.ended = now.addSecs(-420),
        .steps = {
            {.id = 3,
                .kind = LiveItem::Thinking,
                .text = "The page needs **prices** first.\n- where are they?",
                .at = now.addSecs(-590),
                .seconds = 12.0},
            tool(4, "Read", "prices.csv", "3 rows", true),
            {.id = 5, .kind = LiveItem::Reply, .text = "The prices are there. I write the *table* now.", .at = now.addSecs(-500)},
            tool(6, "Terminal", "python3 build.py --check\npython3 build.py --out site", "Exit 1", false),
            tool(7, "Write", "site/index.html", "212 lines", true),
        }};
    const ChatThread thread{.id = 8,
        .title = "Words for the launch page",
        .people = {"@rex", "@ana"},
        .state = ThreadState::Done,
        .outcome = "Both agree on the short version.",
        .link = ThreadLink{ThreadLink::Session{"a"}}};
    return {
        ChatLine(LiveItem{.id = 1,
            .kind = LiveItem::Prompt,
            .text = "Can you make the **launch page** from these?\n- the old brochure\n- the price list",
            .files = {"/home/a/brochure.pdf", "/home/a/front.png"},
            .at = now.addSecs(-604)}),
        ChatLine(done, "ada"),
        ChatLine(thread),
        ChatLine(LiveItem{.id = 9, .kind = LiveItem::Reply, .text = report, .at = now.addSecs(-420), .speaker = "ada"}),
        ChatLine(LiveItem{.id = 10, .kind = LiveItem::Notice, .text = "The conversation was folded into a summary."}),
        ChatLine(LiveItem{.id = 11, .kind = LiveItem::Prompt, .text = "Looks good. Put it online!", .at = now.addSecs(-30)}),
        ChatLine(
            LiveItem{.id = 12, .kind = LiveItem::Thinking, .text = "Is there a server?", .at = now.addSecs(-29), .seconds = 4.0}, "rex"),
        ChatLine(ChatActivity{.isRunning = true,
            .steps = {tool(13, "Find", "deploy", "2 files", true),
                LiveItem{.id = 14, .kind = LiveItem::Tool, .text = "Terminal", .input = "rsync -a site/ www:/srv/launch"}}}),
    };
}

inline QVariantList questions()
{
    const ApprovalRequest command{.tool = "Terminal",
        .subject = "rsync -a --delete site/ www:/srv/launch\nssh www systemctl reload caddy\nssh www journalctl -n 20\ncurl -s "
                   "https://example.com | head\nrm -r site/tmp",
        .question = "Run a command?",
        .rules = {"Terminal(rsync *)"},
        .agent = "@rex",
        .why = "The page has to lie on the server before anybody can open it."};
    ApprovalRequest changes{
        .tool = "Organize", .question = "Change the workspace?", .agent = "@pellar", .plain = "May I set up the launch team?"};
    changes.choices = {{.title = "Make the team Launch", .detail = "With @ada and @rex, led by @ada"},
        {.title = "Hire a translator", .detail = QString("For the French and the Italian page. ").repeated(6)},
        {.title = "Move the project Site to it"}};
    const ApprovalRequest offer{.tool = "Models",
        .agent = "@ada",
        .offer = ModelOffer{.model = {.provider = "openai",
                                .id = "draw",
                                .name = "Draw 2",
                                .quality = ModelQuality::Premium,
                                .category = ModelCategory::Image,
                                .notes = "detailed, for finished work and exact changes"},
            .why =
                "Ada needs an SVG here, which Paint can't make. Draw 2 can, and you have a key for it. Once it's added, it's used whenever "
                "the work needs this, and you aren't asked. If you'd rather not, Ada will find another way."}};
    return {QVariant::fromValue(PendingApproval{.id = QUuid::createUuid(), .request = command}),
        QVariant::fromValue(PendingApproval{.id = QUuid::createUuid(), .request = changes}),
        QVariant::fromValue(PendingApproval{.id = QUuid::createUuid(), .request = offer})};
}

inline QVariantMap properties(ChatLines &lines)
{
    return {{"lines", QVariant::fromValue(&lines)},
        {"voices", QVariantMap{{"ada", QVariant::fromValue(Agent{.handle = "ada", .name = "Ada"})}}},
        {"activity", lines.rows()[1].activity()}, {"questions", questions()}};
}

}
