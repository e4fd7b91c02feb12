#include "Sessions/Live/LiveItem.h"

#include "Platform/Text.h"

#include <cmath>
#include <tuple>

void LiveItem::close(const QString &result, bool hasSucceeded)
{
    std::tie(summary, kept) = KeptVersion::parse(result);
    succeeded = hasSucceeded;
}

QString LiveItem::thoughtLabel() const
{
    if (!seconds)
        return "Thought";
    if (!(*seconds >= 1))
        return "Thought for a moment";
    return "Thought for " + Text::duration(std::chrono::seconds(std::llround(*seconds)), 2, Text::Width::Wide, std::chrono::minutes(1));
}
