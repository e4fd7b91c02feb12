#include "Chat/Transcript/ChatLines.h"

ChatLines::ChatLines(QObject *parent) : Rows(parent)
{
    connect(this, &QAbstractItemModel::rowsInserted, this, &ChatLines::follow);
    connect(this, &QAbstractItemModel::rowsRemoved, this, &ChatLines::follow);
    connect(this, &QAbstractItemModel::rowsMoved, this, &ChatLines::follow);
}

void ChatLines::follow()
{
    const auto said = std::find_if(rows().rbegin(), rows().rend(), [](const ChatLine &line) {
        const auto *entry = std::get_if<LiveItem>(&line.shown);
        return entry && (entry->kind == LiveItem::Prompt || entry->kind == LiveItem::Reply);
    });
    const int last = said == rows().rend() ? 0 : said->id;
    if (last == lastSaid_)
        return;
    lastSaid_ = last;
    emit lastSaidChanged();
}

int ChatLines::rowOf(int entry) const
{
    const auto found = std::find_if(rows().begin(), rows().end(), [entry](const ChatLine &line) {
        const auto *activity = std::get_if<ChatActivity>(&line.shown);
        return activity ? activity->has(entry) : line.id == entry;
    });
    return found == rows().end() ? -1 : int(found - rows().begin());
}
