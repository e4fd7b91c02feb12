#include "Sessions/Turns/TurnAccount.h"

#include "Platform/Text.h"
#include "Tools/FileVersions.h"

void TurnAccount::Told::endSaying()
{
    if (const QString words = std::exchange(said, {}).trimmed(); !words.isEmpty())
        parts.append('\n' + words + '\n');
}

void TurnAccount::add(const AgentEvent &event)
{
    if (const auto *text = std::get_if<AgentEvent::Text>(&event.what)) {
        told_.said += text->piece;
    } else if (const auto *begins = std::get_if<AgentEvent::Begins>(&event.what)) {
        if (begins->isAnew)
            told_ = begun_;
        begun_ = told_;
    } else if (const auto *result = std::get_if<AgentEvent::ToolResult>(&event.what)) {
        told_.endSaying();
        told_.parts.append(
            "- " + result->name + Text::following(": ", result->input) + Text::following(" → ", KeptVersion::parse(result->summary).first));
    }
}

QString TurnAccount::text() const
{
    Told told = told_;
    told.endSaying();
    return told.parts.join('\n').trimmed();
}
