#include "Chat/Transcript/ActivitySteps.h"

ActivityStep::ActivityStep(const LiveItem &entry, const std::optional<MadeFile> &file) :
    id(entry.id), entry(entry), detail(ChatActivity::detail(entry)), file(file)
{
    const bool isTool = entry.kind == LiveItem::Tool, isThought = entry.kind == LiveItem::Thinking;
    symbol = isTool ? ChatActivity::symbol(entry.text) : isThought ? "ellipsis.bubble" : "text.bubble";
    label = isTool ? entry.text : isThought ? entry.thoughtLabel() : "Said";
    hasMore = !isTool || !entry.input.isEmpty() || file;
}

void ActivitySteps::setActivity(const ChatActivity &activity)
{
    activity_ = activity;
    QList<ActivityStep> steps;
    for (const LiveItem &step : activity.steps)
        steps.append(ActivityStep(step, activity.named.contains(step.id) ? std::optional(activity.named[step.id]) : std::nullopt));
    rows_.show(steps);
}
