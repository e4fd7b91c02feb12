/*
 * Offers one tool, notify, which puts a desktop notification in front of the user. The arguments
 * go through line, which makes each a single non-empty line within its limit, and only then is a
 * DesktopNotice shown. Bad arguments and a notice that can't be shown both leave as a Failure
 * worded for the caller. The two length limits also go into the tool's description, so that what
 * is promised and what is checked stay the same.
 */
#include "Connectors/Desktop/NotificationsConnector.h"

#include "Platform/DesktopNotice.h"
#include "Platform/Failure.h"
#include "Platform/Json.h"
#include "Platform/Text.h"
#include "Platform/Wording.h"

#include <QRegularExpression>

static constexpr int longestTitle = 60, longestMessage = 240;

// A missing field counts as empty and is refused like one. Line breaks in a row become one space:
// "Build done\n\nAll green" gives "Build done All green".
static QString line(const Json &fields, const char *name, int most)
{
    static const QRegularExpression lineEnds("[\\n\\r\\v\\f\\x{85}\\x{2028}\\x{2029}]+");
    const QString text = JsonObject::text(fields, name).value_or("");
    const QString line = Text::trimmedOfSpaces(text.split(lineEnds, Qt::SkipEmptyParts).join(' '));
    if (line.isEmpty())
        throw Failure(name + QString(" is needed."));
    // Counted after joining and trimming, and refused rather than cut, so that the caller rewords
    // it: a title of 61 characters fails, one of 60 passes.
    if (const qsizetype count = Text::count(line); count > most)
        throw Failure(QString("%1 is %2 characters; keep it to %3. Say the rest in your reply.").arg(name).arg(count).arg(most));
    return line;
}

static ConnectorResult call(const QString &tool, const Json &fields)
{
    if (tool != "notify")
        throw Failure("Notifications has no tool named " + tool + '.');
    // Both are checked before the notice is made, so a bad message shows nothing. When both are
    // bad, only the title is complained of.
    const QString title = line(fields, "title", longestTitle), message = line(fields, "message", longestMessage);
    try {
        DesktopNotice{.title = title, .text = message, .hasSound = JsonObject::boolean(fields, "sound").value_or(false)}.show();
    } catch (const Failure &failure) {
        throw Failure("The notification couldn't be shown: " + failure.message());
    }
    return {.text = "Shown: “" + title +
            "”. (If the user has notifications turned off, or Do Not Disturb on, they may not see it until later.)",
        .summary = "Shown"};
}

Connector NotificationsConnector::connector()
{
    return {.name = "notifications",
        .title = "Notifications",
        .description = "Use to show the user a notification on this " MACHINE
                       ": when long work is finished or needs them, or when they asked to be told of something.",
        .instructions =
            "A notification is a nudge, not a report: a short title and a line saying what happened, with the rest in your reply. Send one "
            "when the user asked to be told, or when work that took minutes is done or stuck; not for every step, and never more than one "
            "for the same thing.",
        .tools = {{.name = "notify",
            .description =
                QString("Shows a notification: a title (at most %1 characters) and a message (at most %2), with a sound if asked.")
                    .arg(longestTitle)
                    .arg(longestMessage),
            .inputSchema = R"json({"type": "object", "properties": {
  "title": {"type": "string", "description": "A few words: what it's about"},
  "message": {"type": "string", "description": "A line saying what happened, or what's needed"},
  "sound": {"type": "boolean", "description": "Play the usual notification sound (false if left out)"}
}, "required": ["title", "message"]})json"}},
        .call = call};
}
