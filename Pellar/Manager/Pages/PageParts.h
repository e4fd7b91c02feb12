/*
 * Small helpers that turn chats and texts into a page's items, so that different pages word and
 * order them alike.
 */
#pragma once

#include "Manager/Pages/ManagerPage.h"
#include "Platform/Text.h"
#include "Shared/Chats/ActiveChats.h"

#include <algorithm>

// What the pages of several sections are made of.
namespace PageParts {

// The title doubles as the ID, so two chips of a page need different texts.
inline ManagerItem chip(const QString &title, const QString &symbol)
{
    return {.id = title, .symbol = symbol, .title = title};
}

// The difference is negative for the past: ten minutes ago is passed on as -600 seconds.
inline QString ago(const QDateTime &at, const QDateTime &now)
{
    return Text::relativeTime(std::chrono::seconds(now.secsTo(at)));
}

// Something was said there within the last hour.
inline bool isInUse(const ActiveChat &chat, const QDateTime &now)
{
    return chat.updated >= now.addSecs(-3600);
}

inline ManagerItem item(const ActiveChat &chat, const QDateTime &now)
{
    return {.id = "chat/" + chat.id,
        .symbol = chat.symbol(),
        .title = chat.title.isEmpty() ? "Chat" : chat.title,
        .detail = "With " + chat.with,
        .trailing = ago(chat.updated, now)};
}

// Sorts its own copy and leaves the caller's list as it was. Records with names of equal rank keep
// their order.
template <class Record>
QList<Record> byName(QList<Record> records)
{
    std::ranges::stable_sort(records, Text::isBefore, &Record::name);
    return records;
}

}
