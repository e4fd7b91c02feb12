#include "Chat/Transcript/ChatTranscript.h"

#include "Chat/Transcript/ChatReading.h"
#include "Shared/Workspaces/WorkspaceChanges.h"

#include <QRegularExpression>

namespace {

// Makes the entry that an item is shown as. `next` is the item after it.
struct Shown {
    const LiveItem &item;
    const LiveItem *next;

    using Entry = std::optional<ChatEntry>;

    Entry operator()(const LiveItem::Prompt &prompt) const
    {
        ChatEntry entry = said(EntryKind::Prompt);
        if (!prompt.attachments.isEmpty()) {
            entry.files = prompt.attachments;
            return entry;
        }
        const ChatReading::Attached attached = ChatReading::attached(item.text);
        entry.files = attached.files;
        entry.text = attached.words;
        return entry;
    }
    Entry operator()(const LiveItem::Tool &tool) const
    {
        ChatEntry entry = said(EntryKind::Tool);
        entry.text = tool.name;
        entry.input = tool.input;
        entry.succeeded = tool.succeeded;
        entry.waited = item.waited;
        if (tool.summary)
            std::tie(entry.summary, entry.kept) = KeptVersion::parse(*tool.summary);
        return entry;
    }
    Entry operator()(const LiveItem::Thinking &) const
    {
        if (item.text.trimmed().isEmpty())
            return {};
        ChatEntry entry = said(EntryKind::Thinking);
        if (next && next->at.isValid() && item.at.isValid())
            entry.seconds = item.at.msecsTo(next->at) / 1000.0;
        return entry;
    }
    Entry operator()(const LiveItem::Reply &) const { return said(EntryKind::Reply); }
    Entry operator()(const LiveItem::Notice &) const { return said(EntryKind::Notice); }
    Entry operator()(const LiveItem::Summary &) const { return {}; }

private:
    ChatEntry said(EntryKind::Value kind) const
    {
        const bool isAgents = kind != EntryKind::Prompt && kind != EntryKind::Notice;
        return {.id = item.id, .kind = kind, .text = item.text, .at = item.at, .speaker = isAgents ? item.speaker : QString()};
    }
};

}

static std::optional<ChatEntry> entryOf(const LiveItem &item, const LiveItem *next)
{
    return std::visit(Shown{item, next}, item.kind);
}

// What an agent was told by others isn't part of the chat.
static bool isOfChat(const LiveItem &item)
{
    return item.by.isEmpty();
}

static QList<ChatEntry> entriesOf(const QList<LiveItem> &items, qsizetype from)
{
    QList<ChatEntry> entries;
    entries.reserve(items.size() - from);
    for (auto item = std::find_if(items.begin() + from, items.end(), isOfChat); item != items.end();) {
        const auto next = std::find_if(item + 1, items.end(), isOfChat);
        if (std::optional<ChatEntry> entry = entryOf(*item, next == items.end() ? nullptr : &*next))
            entries.append(std::move(*entry));
        item = next;
    }
    return entries;
}

ChatTranscript::ChatTranscript()
{
    looking_.setSingleShot(true);
    looking_.setInterval(100);
    connect(&looking_, &QTimer::timeout, this, &ChatTranscript::lookAtFiles);
}

void ChatTranscript::follow(const LiveItems &items)
{
    if (items_)
        items_->disconnect(this);
    items_ = &items;
    connect(items_, &LiveItems::dataChanged, this, [this](const QModelIndex &row) { take(row.row()); });
    connect(items_, &LiveItems::rowsInserted, this, [this](const QModelIndex &, int first) { first < turn_.item ? readAgain() : read(); });
    connect(items_, &LiveItems::rowsRemoved, this, &ChatTranscript::readAgain);
    connect(items_, &LiveItems::rowsMoved, this, &ChatTranscript::readAgain);
    connect(items_, &LiveItems::dataChanged, this, [this](const QModelIndex &row) { heed(row.row(), row.row()); });
    connect(items_, &LiveItems::rowsInserted, this, [this](const QModelIndex &, int first, int last) { heed(first, last); });
    readAgain();
    heed(0, items_->rows().size() - 1);
}

// An agent may arrange the workspace, also one that was only asked here, and also by changing a record's file.
void ChatTranscript::heed(qsizetype first, qsizetype last)
{
    static const QSet<QString> arranging{"Organize", "Agent"}; // the labels of the tools
    static const QRegularExpression record(R"(\b(AGENT|PERSON|TEAM|PROJECT)\.md\b)");
    const qsizetype before = arranged_.size();
    for (const LiveItem &item : items_->rows().mid(first, last + 1 - first)) {
        const auto *tool = item.as<LiveItem::Tool>();
        if (tool && tool->succeeded == true && (arranging.contains(tool->name) || tool->input.contains(record)))
            arranged_.insert(item.id);
    }
    if (arranged_.size() > before)
        emit WorkspaceChanges::shared().arranged();
}

bool ChatTranscript::holds(const ChatMessage &message) const
{
    return std::ranges::any_of(
        entries_, [&](const ChatEntry &entry) { return entry.kind == EntryKind::Prompt && message.isSaid(entry.text, entry.at); });
}

void ChatTranscript::show(const ChatEntry &message)
{
    entries_ = {message};
    lines_.show({ChatLine(message)});
    emit changed();
}

void ChatTranscript::setRunning(bool isRunning)
{
    if (std::exchange(isRunning_, isRunning) != isRunning && items_)
        read();
}

void ChatTranscript::readAgain()
{
    turn_ = {};
    read();
}

void ChatTranscript::read()
{
    const qsizetype first = turn_.entry, from = turn_.line;
    entries_.resize(first);
    entries_ += entriesOf(items_->rows(), turn_.item);
    const QList<qsizetype> starts = ChatTurns::starts(entries_, first);
    QList<QList<ChatEntry>> turns;
    for (qsizetype turn = 0; turn < starts.size(); ++turn)
        turns.append(entries_.mid(starts[turn], turn + 1 < starts.size() ? starts[turn + 1] - starts[turn] : -1));

    // A creation is shown with the last turn that goes on with it.
    const QHash<QString, int> before = latest_;
    if (first == 0)
        latest_.clear();
    for (const QList<ChatEntry> &turn : turns)
        for (const QString &creation : ChatTurns::creations(turn))
            latest_[creation] = turn.first().id;
    if (latest_ != before) {
        emit madeChanged();
        if (first > 0)
            return readAgain();
    }

    QList<ChatLine> lines;
    lines.reserve(entries_.size() - first);
    for (qsizetype turn = 0; turn < turns.size(); ++turn) {
        turn_.entry = starts[turn];
        turn_.line = from + lines.size();
        const int id = turns[turn].first().id;
        QStringList creations = ChatTurns::creations(turns[turn]);
        creations.removeIf([&](const QString &handle) { return latest_[handle] != id; });
        lines += ChatTurns::lines(turns[turn], turn + 1 == turns.size() && isRunning_, files_, creations);
    }
    if (!starts.isEmpty())
        while (items_->rows()[turn_.item].id != entries_[turn_.entry].id)
            ++turn_.item;
    lines_.show(lines, from);
    emit changed();

    const qsizetype ended =
        std::count_if(entries_.cbegin() + first, entries_.cend(), [](const ChatEntry &entry) { return entry.succeeded.has_value(); });
    const std::pair<int, qsizetype> state(ended > 0 ? entries_[first].id : 0, ended);
    if (std::exchange(ended_, state) != state && ended > 0 && !looking_.isActive())
        looking_.start();
}

void ChatTranscript::lookAtFiles()
{
    QList<ChatEntry> steps;
    for (const ChatEntry &entry : entries_)
        if (entry.succeeded)
            steps.append(entry);
    if (steps.isEmpty())
        return;
    const auto look = [steps, folder = folder_] {
        return ChatTurns::Files{MadeFiles::shown(steps, folder), MadeFiles::named(steps), folder};
    };
    errand_ = Errand(look, [this](std::future<ChatTurns::Files> found) {
        const ChatTurns::Files files = found.get();
        if (std::exchange(files_, files) == files)
            return;
        emit madeChanged();
        readAgain();
    });
}

void ChatTranscript::take(qsizetype row)
{
    const LiveItem &item = items_->rows()[row];
    if (!isOfChat(item))
        return;
    if (row < turn_.item)
        return readAgain();
    const std::optional<ChatEntry> entry = entryOf(item, nullptr);
    if (!entry || entry->kind == EntryKind::Tool || entries_.isEmpty() || entries_.last().id != item.id)
        return read();
    // A text that grows. While an agent works, its latest thought isn't among the lines.
    entries_.last() = *entry;
    const ChatLine &line = lines_.rows().last();
    if (line.id == item.id)
        lines_.change(lines_.rows().size() - 1, ChatLine(*entry, line.speaker));
    else if (entry->kind != EntryKind::Thinking)
        return read();
    emit changed();
}
