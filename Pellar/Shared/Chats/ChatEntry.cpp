#include "Shared/Chats/ChatEntry.h"

#include "Platform/Text.h"

#include <cmath>

QString ChatEntry::thoughtLabel() const
{
    if (!seconds)
        return "Thought";
    if (!(*seconds >= 1))
        return "Thought for a moment";
    return "Thought for " + Text::duration(std::chrono::seconds(std::llround(*seconds)), 2, Text::Width::Wide, std::chrono::minutes(1));
}
