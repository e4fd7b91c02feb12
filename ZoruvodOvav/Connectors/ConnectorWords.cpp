/*
 * Finds the words for a permission question, and whether a tool only reads, in a fixed table of
 * the built-in connectors' tools. `question` takes a row's sentence and fills its placeholder from
 * the call's arguments. `meant` goes another way: it has the connector itself look up what the
 * arguments refer to. `onlyReads` uses the table for built-in tools, but for MCP tools the flag on
 * the tool itself.
 */
#include "Connectors/ConnectorWords.h"

#include "Connectors/Connectors.h"
#include "Connectors/Desktop/CalendarConnector.h"
#include "Connectors/Desktop/MailConnector.h"
#include "Connectors/Desktop/RemindersConnector.h"
#include "Platform/Failure.h"
#include "Platform/Json.h"
#include "Platform/Text.h"
#include "Platform/Wording.h"

#include <QRegularExpression>

namespace {

// `tool` is the connector's name, a space and the tool's name. `reads` is false unless a row says
// otherwise, so a forgotten flag makes a tool count as one that changes something.
struct Words {
    const char *tool;
    const char *asks; // "{title}" is that argument, "{ids:email:emails}" how many there are
    bool reads = false;
};

}

// A built-in tool without a row gets no question and doesn't count as only reading. A sentence may
// hold one placeholder at most, as `question` fills just the first.
static constexpr Words words[] = {
    {"mail list_mailboxes", "See your mailboxes in Mail?", true},
    {"mail list_messages", "See your newest emails in Mail?", true},
    {"mail read_messages", "Read {ids:email:emails} in Mail?", true},
    {"mail move_messages", "Move {ids:email:emails} to another mailbox in Mail?"},
    {"mail set_flags", "Mark {ids:email:emails} in Mail as read, unread or flagged?"},
    {"mail delete_messages", "Move {ids:email:emails} to the Trash in Mail?"},
    {"mail create_mailbox", "Make a new mailbox in Mail?"},
    {"mail compose_message", "Open a new email in Mail for you to check and send?"},
    {"mail send_message", "Send an email from Mail?"},
    {"calendar list_calendars", "See your calendars?", true},
    {"calendar list_events", "See your events in Calendar?", true},
    {"calendar create_event", "Add the event “{title}” to Calendar?"},
    {"calendar update_event", "Change an event in Calendar?"},
    {"calendar delete_event", "Delete an event from Calendar?"},
    {"reminders list_lists", "See your lists in Reminders?", true},
    {"reminders list_reminders", "See your reminders?", true},
    {"reminders create_reminder", "Add the reminder “{title}”?"},
    {"reminders update_reminder", "Change a reminder?"},
    {"reminders delete_reminder", "Delete a reminder?"},
    {"notes list_folders", "See your folders in Notes?", true},
    {"notes list_notes", "See your notes?", true},
    {"notes read_note", "Read one of your notes?", true},
    {"notes create_note", "Add a note to Notes?"},
    {"shortcuts list_shortcuts", "See your shortcuts?", true},
    {"shortcuts run_shortcut", "Run your shortcut “{name}”?"},
    {"spotlight search_files", "Search this " MACHINE "'s files for “{query}”?", true},
    {"spotlight file_details", "Look at a file's details?", true},
    {"notifications notify", "Show you a notification?"},
};

// The pointer leads into the static table, so it stays valid. The kind is checked besides the
// name, so that a connector of another kind can't borrow these words by its name.
static const Words *wordsOf(const QString &tool, const Connector &connector)
{
    const QString key = connector.name + ' ' + tool;
    const auto found = std::ranges::find_if(words, [&](const Words &each) { return key == each.tool; });
    return connector.kind != Connector::Kind::BuiltIn || found == std::end(words) ? nullptr : found;
}

// With "email" and "emails", an empty list gives "some emails", one ID "1 email" and three "3
// emails".
static QString counted(const Json &list, const QString &one, const QString &many)
{
    return list.empty() ? "some " + many : list.size() == 1 ? "1 " + one : QString::number(list.size()) + ' ' + many;
}

std::optional<QString> ConnectorWords::question(const QString &tool, const Connector &connector, const Json &arguments)
{
    const Words *words = wordsOf(tool, connector);
    if (!words)
        return {};
    const QString asks = words->asks;
    // A text that isn't there goes with its quotes, and with the "for" before them.
    static const QRegularExpression place("((?: for)? “)?\\{([^}]*)\\}(”)?");
    // Group 1 is the opening quote with what leads up to it, group 2 what stands in the braces,
    // group 3 the closing quote. Without a query, “ for “{query}”” goes as a whole, and the
    // question ends right after "files".
    const QRegularExpressionMatch match = place.match(asks);
    if (!match.hasMatch())
        return asks;
    // Three parts, as in "ids:email:emails", ask for a count; a single part, as in "title", asks
    // for the text of that argument.
    const QStringList parts = match.captured(2).split(':');
    const QByteArray name = parts[0].toUtf8();
    QString value;
    // The text is brought onto one line and cut to 60 characters, so that a long argument can't
    // push the question itself out of sight.
    if (parts.size() == 3)
        value = counted(JsonObject::list(arguments, name), parts[1], parts[2]);
    else if (const QString text = Text::first(JsonObject::text(arguments, name).value_or("").simplified(), 60); !text.isEmpty())
        value = match.captured(1) + text + match.captured(3);
    return asks.left(match.capturedStart()) + value + asks.mid(match.capturedEnd());
}

QString ConnectorWords::meant(const QString &tool, const Connector &connector, const Json &arguments)
{
    // Only tools whose arguments leave something untold have a finder. For the others `value`
    // gives a null pointer, which the check below turns into an empty text.
    static const QHash<QString, QString (*)(const Json &)> finders{{"mail move_messages", MailConnector::meant},
        {"mail delete_messages", MailConnector::meant}, {"mail send_message", MailConnector::sender},
        {"calendar update_event", CalendarConnector::meant}, {"calendar delete_event", CalendarConnector::meant},
        {"reminders update_reminder", RemindersConnector::meant}, {"reminders delete_reminder", RemindersConnector::meant}};
    const auto find = finders.value(connector.name + ' ' + tool);
    if (connector.kind != Connector::Kind::BuiltIn || !find)
        return {};
    try {
        return find(arguments);
    } catch (const Failure &) {
        return {}; // the call itself will tell it
    }
}

bool ConnectorWords::onlyReads(const QString &tool, const Connector &connector)
{
    // An MCP tool that the connector doesn't list counts as one that changes something.
    if (connector.kind == Connector::Kind::MCP) {
        const ConnectorTool *found = Connectors::tool(tool, connector);
        return found && found->reads;
    }
    const Words *words = wordsOf(tool, connector);
    return words && words->reads;
}
