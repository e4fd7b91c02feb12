#include "Sessions/Live/LiveChat.h"

LiveChat::LiveChat(const Said &said, const LiveItems &before) : revision_(said.revision)
{
    title_ = said.title;
    items_.carryOn(before);
    take(said, before.rows().size());
}

// In the place of the first items.
void LiveChat::take(const Said &said, qsizetype count)
{
    const qsizetype after = items_.rows().size() - count;
    items_.addMissed(count, said.recorded);
    items_.replaceFirst(items_.rows().size() - after, said.items);
}

void LiveChat::begin(LiveItem message)
{
    set_isRunning(true);
    set_failure({});
    set_unsent({});
    since_ = items_.rows().size();
    message.at = QDateTime::currentDateTimeUtc();
    items_.add(message);
}

void LiveChat::addNotice(const QString &text)
{
    items_.add({.kind = LiveItem::Notice, .text = text, .at = QDateTime::currentDateTimeUtc()});
}

void LiveChat::rest()
{
    set_isRunning(false);
    set_speaking({});
    set_status({});
    if (revision() != revision_)
        refresh();
}

void LiveChat::refresh()
{
    if (isRunning())
        return;
    errands_.start(lookAgain(revision_), [this](std::future<std::optional<Said>> result) {
        const std::optional<Said> said = result.get();
        if (!said || isRunning())
            return;
        revision_ = said->revision;
        set_title(said->title);
        const qsizetype after = items_.rows().size() - apart_.value_or(items_.rows().size());
        take(*said, items_.rows().size() - after);
        if (apart_)
            apart_ = items_.rows().size() - after;
    });
}
