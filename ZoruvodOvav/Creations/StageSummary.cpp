#include "Creations/StageSummary.h"

#include <QRegularExpression>

using Kind = StageCheck::Kind;

// In the order of the kinds. <1> to <3> are the check's paths.
static constexpr std::array texts{
    "<1> is valid JSON",
    "every local link in <1>'s pages leads to a file",
    "<1> follows the checklist layout",
    "<1> has at least <minimum> words (each file, for a folder)",
    "<1> has these sections, each with text: <names>",
    "every <field> in <1>'s <list> is a file in <2>",
    "<1> is the table <2> describes: its columns in order, complete rows, values of each column's type, and formulas and totals that add "
    "up",
    "<1> is a whole comic script: a title, a cast (each with name, sheet and look), and pages of panels (each with file, shape, shot and "
    "its lines)",
    "each page in <1> is an SVG in <2> that shows its panels and carries every one of their lines as text",
    "<1> is a whole film script: a title, a cast (each with name, sheet and look, and a voice if they speak), and shots (each with file, "
    "frame, seconds, shot and action)",
    "each shot in <1> has its clip in <2>, about as long as the script says",
    "<1> is a whole plan: a subject, the bundle it writes to, a depth, three or more questions, and documents (each with a name, type, "
    "title and what it covers) that answer every question",
    "every document in <1> is in the bundle, with its sources, each of them in <2> and each source there used; nothing else in the bundle "
    "changed",
    "<1> is a whole script: a title, voices (each with a name and one of the speech tool's voices), any music, and segments (each with a "
    "file, and its words and who says them)",
    "each segment in <1> has its sound in <2>, saying its words",
    "<1> is a whole design: the app's name, its devices (mac, iphone, ipad, tv), what it keeps, and its screens (each with a name and a "
    "purpose)",
    "every screen in <1> has a sample, the app builds for each of its devices, and each screen is drawn on each",
    "if <1> lists the iPhone or iPad, the app's UI tests (AppUITests) pass in a simulator",
    "<1> is a whole outline: a title, and slides (each with its point as its title, one of the kit's layouts, what it shows and its notes)",
    "the presentation in <2> has every slide in <1>, and nothing on a slide runs off it, is too small to read, or fails to load",
    "<1> is a whole design: the connector's name, when to use it, any secrets it needs, and its tools (each with a name, a description, "
    "whether it changes anything, its input, and a “try” if it only reads)",
    "the connector builds, starts as an MCP server, offers the tools in <1> with their inputs, and each tool that only reads answers its "
    "“try”",
    "<1> is a whole design: the package's name, its kind (library or tool), a summary, its API, and for a tool its command's name and at "
    "least three ways it's run",
    "the package has no dependencies, builds, passes its tests (three or more), declares the API in <1>, and, for a tool, each usage there "
    "runs as it says",
    "<1> is the research: the question, at least two sources (each with an id, a title, and a url or a knowledge bundle document), and "
    "findings that each rest on some of them, with every source used",
    "<1> cites sources by number in square brackets, only ones in <2>, and every one of them",
    "<1> is a whole brand: a name, seven colors with enough contrast where one is read on another, fonts that end in a generic family, and "
    "two to five words for its voice",
    "the game in <1> loads, starts when start is pressed, and plays ten seconds without an error",
    "the program starts (<command>) and answers every GET in <1>'s <list>",
    "<1> has no blanks left to fill in ([[like this]])",
    "<1> holds a whole skill: a SKILL.md with a name that's free, a description that says when to use it, instructions, and nothing wide "
    "pre-approved",
    "<1> holds a whole blueprint: a BLUEPRINT.md with a name that's free, a description and guidance, and stages that each have a "
    "description, what they produce, checks and instructions, running no commands",
    "this command succeeds: <command>",
};
static_assert(texts.size() == namesOf<Kind>.size());

// What is added when the check asks for more than its kind always does.
static QString more(const StageCheck &check)
{
    const bool hasOption = !check.option.isEmpty();
    switch (check.kind) {
    case Kind::Json:
        return check.names.isEmpty() ? "" : " with “" + check.names.join("”, “") + "”";
    case Kind::Filmed:
        return check.paths.size() > 2 ? ", and <3> is the clips joined" : "";
    case Kind::Recorded:
        return check.paths.size() > 2 ? ", and <3> is them mixed" : "";
    case Kind::Dived:
        return hasOption ? "; and it has its overview and open questions" : "";
    case Kind::Brand:
        return QString(check.paths.size() > 1 ? "; <2>/logo.svg and <2>/mark.svg are plain SVG files" : "") +
            (hasOption ? ", and the guide page shows the logo and every color" : "");
    case Kind::Routes:
        return check.list == "pages" ? " with a page" : "";
    default:
        return {};
    }
}

QString StageChecks::summary(const StageCheck &check)
{
    const QMap<QString, QString> values{
        {"<1>", check.paths.value(0)},
        {"<2>", check.paths.value(1)},
        {"<3>", check.paths.value(2)},
        {"<minimum>", QString::number(check.minimum)},
        {"<names>", check.names.join(", ")},
        {"<list>", check.list},
        {"<field>", check.field},
        {"<command>", check.command},
    };
    static const QRegularExpression place("<\\w+>");
    const QString text = texts[size_t(check.kind)] + more(check);
    QString summary;
    qsizetype copied = 0;
    for (auto places = place.globalMatch(text); places.hasNext();) {
        const QRegularExpressionMatch match = places.next();
        summary += text.mid(copied, match.capturedStart() - copied) + values.value(match.captured());
        copied = match.capturedEnd();
    }
    return summary + text.mid(copied);
}
