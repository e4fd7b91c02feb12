#include "Sessions/Live/LiveItems.h"

QList<LiveItem> LiveItems::of(const QList<TranscriptEntry> &transcript)
{
    using Role = TranscriptEntry::Role;
    QList<LiveItem> items;
    for (const TranscriptEntry &entry : transcript) {
        for (const ToolStep &step : entry.tools)
            items.append(
                {.kind = LiveItem::Tool{step.name, step.input, step.summary, step.succeeded}, .waited = step.waited, .at = step.at});
        items.append({.kind = entry.role == Role::User ? LiveItem::Kind(LiveItem::Prompt{})
                : entry.role == Role::Model            ? LiveItem::Kind(LiveItem::Reply{})
                                                       : LiveItem::Kind(LiveItem::Summary{}),
            .text = entry.text,
            .at = entry.at.value_or(QDateTime())});
    }
    return items;
}

void LiveItems::add(LiveItem item)
{
    item.id = nextID_++;
    insert(rows().size(), {item});
}

static bool saySame(const LiveItem &shown, const LiveItem &kept)
{
    if (shown.as<LiveItem::Tool>())
        return shown.kind == kept.kind;
    return shown.kind.index() == kept.kind.index() && shown.text == kept.text;
}

// How many of the shown items a summary stands for: all before the first prompt that is kept word for word.
static qsizetype summedUp(const QList<LiveItem> &shown, const QList<LiveItem> &kept)
{
    const auto first = std::find_if(kept.begin(), kept.end(), [](const LiveItem &item) { return item.as<LiveItem::Prompt>(); });
    if (first != kept.end())
        for (qsizetype at = shown.size() - 1; at >= 0; --at)
            if (saySame(shown[at], *first) && (!first->at.isValid() || shown[at].at <= first->at.addSecs(1))) // it is kept to the second
                return at;
    return shown.size();
}

void LiveItems::carryOn(const LiveItems &other)
{
    nextID_ = other.nextID_;
    Rows::show(other.rows());
}

void LiveItems::replaceFirst(qsizetype count, QList<LiveItem> items)
{
    if (count > 0 && !items.isEmpty() && items.first().as<LiveItem::Summary>())
        items = rows().first(summedUp(rows().first(count), items)) + items.sliced(1);
    const auto end = rows().cbegin() + count;
    auto next = rows().cbegin();
    for (LiveItem &item : items) {
        const auto same = std::find_if(next, end, [&](const LiveItem &shown) { return saySame(shown, item); });
        if (same == end) {
            item.id = nextID_++;
        } else {
            item = *same;
            next = same + 1;
        }
    }
    Rows::show(items + rows().mid(count));
}

// What an event changes. It gives the new status line when the event holds one.
struct LiveItems::Change {
    LiveItems &items;
    const QStringList &by;
    const QString &speaker;
    const bool isRunning;

    using Status = std::optional<QString>;
    static constexpr auto over = ""; // ends what the status line spoke of

    Status operator()(const AgentEvent::Text &text) const { return grow(LiveItem::Reply{}, text.piece); }
    Status operator()(const AgentEvent::Thinking &thinking) const { return grow(LiveItem::Thinking{}, thinking.piece); }
    Status operator()(const AgentEvent::Notice &notice) const { return add(LiveItem::Notice{}, notice.text); }
    Status operator()(const AgentEvent::ToolCall &call) const { return add(LiveItem::Tool{.name = call.name, .input = call.input}); }
    Status operator()(const AgentEvent::ToolResult &result) const
    {
        const LiveItem::Tool closed{result.name, result.input, result.summary, result.succeeded};
        std::optional<qsizetype> at = lastOpen(result.name, result.input);
        if (!at)
            at = firstWithoutInput(result.name);
        if (!at)
            return add(closed, result.output);
        LiveItem item = items.rows()[*at];
        item.kind = closed;
        item.text = result.output;
        items.change(*at, item);
        return {};
    }
    Status operator()(const AgentEvent::Waited &waited) const
    {
        if (const std::optional<qsizetype> at = lastOpen(waited.name, waited.input)) {
            LiveItem item = items.rows()[*at];
            item.waited += waited.seconds;
            items.change(*at, item);
        }
        return {};
    }
    Status operator()(const AgentEvent::Status &status) const { return status.line; }
    Status operator()(const AgentEvent::Begins &answer) const
    {
        if (answer.isAnew)
            takeBack(items.begun_.value({by, speaker}));
        else if (!items.rows().isEmpty())
            items.begun_[{by, speaker}] = {.last = items.rows().last().id, .length = items.rows().last().text.size()};
        return over;
    }
    Status operator()(const AgentEvent::Said &) const { return {}; }
    Status operator()(const AgentEvent::Agent &agent) const
    {
        return items.show(*agent.event, by + QStringList{agent.handle}, speaker, isRunning);
    }
    Status operator()(const AgentEvent::Drone &drone) const
    {
        return items.show(*drone.event, by + QStringList{"drone " + QString::number(drone.number)}, speaker, isRunning);
    }

private:
    Status add(const LiveItem::Kind &kind, const QString &text = {}) const
    {
        items.add({.kind = kind, .text = text, .by = by, .speaker = speaker, .at = QDateTime::currentDateTimeUtc()});
        return {};
    }

    Status grow(const LiveItem::Kind &kind, const QString &piece) const
    {
        if (!isRunning || items.rows().isEmpty() || items.rows().last().kind != kind || !isOurs(items.rows().last())) {
            add(kind, piece);
            return over;
        }
        LiveItem item = items.rows().last();
        item.text += piece;
        items.change(items.rows().size() - 1, item);
        return over;
    }

    void takeBack(const Begun &begun) const
    {
        qsizetype at = items.rows().size() - 1;
        for (; at >= 0 && items.rows()[at].id > begun.last; --at)
            if (isOurs(items.rows()[at]) && !items.rows()[at].as<LiveItem::Notice>())
                items.remove(at);
        if (at < 0 || items.rows()[at].id != begun.last || !isOurs(items.rows()[at]))
            return;
        LiveItem item = items.rows()[at]; // its text may have grown
        item.text.truncate(begun.length);
        items.change(at, item);
    }

    bool isOurs(const LiveItem &item) const { return item.by == by && item.speaker == speaker; }
    bool isOpen(const LiveItem &item, const QString &name, const QString &input) const
    {
        const auto *tool = item.as<LiveItem::Tool>();
        return tool && tool->isOpen() && tool->name == name && tool->input == input && isOurs(item);
    }
    std::optional<qsizetype> lastOpen(const QString &name, const QString &input) const
    {
        for (qsizetype at = items.rows().size() - 1; at >= 0; --at)
            if (isOpen(items.rows()[at], name, input))
                return at;
        return {};
    }
    // A call that was shown before its input was known.
    std::optional<qsizetype> firstWithoutInput(const QString &name) const
    {
        for (qsizetype at = 0; at < items.rows().size(); ++at)
            if (isOpen(items.rows()[at], name, ""))
                return at;
        return {};
    }
};

std::optional<QString> LiveItems::show(const AgentEvent &event, const QStringList &by, const QString &speaker, bool isRunning)
{
    return std::visit(Change{*this, by, speaker, isRunning}, event.what);
}

void LiveItems::stopTools(qsizetype from)
{
    for (qsizetype at = from; at < rows().size(); ++at) {
        LiveItem item = rows()[at];
        auto *tool = std::get_if<LiveItem::Tool>(&item.kind);
        if (!tool || !tool->isOpen())
            continue;
        tool->summary = "Stopped";
        tool->succeeded = false;
        change(at, item);
    }
}
