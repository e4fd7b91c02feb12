#include "Sessions/Turns/ChatSteps.h"

void ChatSteps::add(const AgentEvent &event)
{
    const std::lock_guard lock(mutex_);
    if (const auto *result = std::get_if<AgentEvent::ToolResult>(&event.what)) {
        const ChatRecord::Entry step{.kind = ChatRecord::Entry::Kind::Tool,
            .text = result->summary,
            .at = QDateTime::currentDateTimeUtc(),
            .tool = result->name,
            .input = result->input,
            .succeeded = result->succeeded,
            .from = from_};
        placed_.append({step, said_, waits_.take({result->name, result->input})});
    } else if (const auto *said = std::get_if<AgentEvent::Said>(&event.what)) {
        said_ = std::max(said_, said->count - before_ - 1);
    } else if (const auto *begins = std::get_if<AgentEvent::Begins>(&event.what)) {
        if (begins->isAnew) // what the model had done for the same request counts no more
            placed_.resize(begun_);
        begun_ = placed_.size();
    } else if (const auto *waited = std::get_if<AgentEvent::Waited>(&event.what)) {
        waits_[{waited->name, waited->input}] += waited->seconds;
    }
}

QList<ChatSteps::Placed> ChatSteps::placed() const
{
    const std::lock_guard lock(mutex_);
    return placed_;
}

QList<ChatRecord::Entry> ChatSteps::entries() const
{
    QList<ChatRecord::Entry> entries;
    for (const Placed &each : placed())
        entries.append(each.step);
    return entries;
}
