#include "Chat/Transcript/ChatTranscript.h"

#include "Chat/Transcript/ChatReading.h"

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

void ChatTranscript::follow(const LiveItems &items)
{
    if (items_)
        items_->disconnect(this);
    items_ = &items;
    connect(items_, &LiveItems::dataChanged, this, [this](const QModelIndex &row) { take(row.row()); });
    connect(items_, &LiveItems::rowsInserted, this, [this](const QModelIndex &, int first) { first < turn_.item ? readAgain() : read(); });
    connect(items_, &LiveItems::rowsRemoved, this, &ChatTranscript::readAgain);
    connect(items_, &LiveItems::rowsMoved, this, &ChatTranscript::readAgain);
    readAgain();
}

bool ChatTranscript::holds(const QString &message, const QDateTime &since) const
{
    return std::ranges::any_of(entries_, [&](const ChatEntry &entry) {
        // Times are kept to the second.
        return entry.kind == EntryKind::Prompt && entry.text.trimmed() == message.trimmed() && entry.at >= since.addSecs(-1);
    });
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
    entries_.resize(turn_.entry);
    entries_ += entriesOf(items_->rows(), turn_.item);
    const qsizetype from = turn_.line;
    QList<ChatLine> lines;
    lines.reserve(entries_.size() - turn_.entry);
    const QList<qsizetype> starts = ChatTurns::starts(entries_, turn_.entry);
    for (qsizetype turn = 0; turn < starts.size(); ++turn) {
        const bool isLast = turn + 1 == starts.size();
        turn_.entry = starts[turn];
        turn_.line = from + lines.size();
        const QList<ChatEntry> entries = entries_.mid(starts[turn], isLast ? -1 : starts[turn + 1] - starts[turn]);
        QStringList creations = ChatTurns::creations(entries);
        creations.removeIf([&](const QString &handle) { return latest_.value(handle, entries.first().id) != entries.first().id; });
        lines += ChatTurns::lines(entries, isLast && isRunning_, files_, creations);
    }
    if (!starts.isEmpty())
        while (items_->rows()[turn_.item].id != entries_[turn_.entry].id)
            ++turn_.item;
    lines_.show(lines, from);
    emit changed();
    heedSteps();
}

// When a step has ended, it may have made something, and may go on with what an earlier turn shows.
void ChatTranscript::heedSteps()
{
    const qsizetype ended = std::ranges::count_if(entries_, [](const ChatEntry &entry) { return entry.succeeded.has_value(); });
    if (std::exchange(ended_, ended) == ended)
        return;
    QHash<QString, int> latest;
    const QList<qsizetype> starts = ChatTurns::starts(entries_);
    for (qsizetype turn = 0; turn < starts.size(); ++turn) {
        const qsizetype end = turn + 1 < starts.size() ? starts[turn + 1] : entries_.size();
        for (const QString &creation : ChatTurns::creations(entries_.mid(starts[turn], end - starts[turn])))
            latest[creation] = entries_[starts[turn]].id;
    }
    if (std::exchange(latest_, latest) != latest) {
        readAgain();
        emit madeChanged();
    }
    lookAtFiles();
}

void ChatTranscript::lookAtFiles()
{
    looksAgain_ = isLooking_;
    if (isLooking_ || ended_ == 0)
        return;
    isLooking_ = true;
    const auto look = [entries = entries_, folder = folder_] {
        return ChatTurns::Files{MadeFiles::shown(entries, folder), MadeFiles::named(entries)};
    };
    errand_ = Errand(look, [this](std::future<ChatTurns::Files> found) { takeFiles(found.get()); });
}

void ChatTranscript::takeFiles(const ChatTurns::Files &files)
{
    isLooking_ = false;
    if (std::exchange(files_, files) != files) {
        readAgain();
        emit madeChanged();
    }
    if (std::exchange(looksAgain_, false))
        lookAtFiles();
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
