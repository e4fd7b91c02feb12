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
    if (watched_) { // its turn comes again with the next look at what was said
        stopWatching();
        items_.remove(copied_, items_.rows().size() - copied_);
    }
    since_ = items_.rows().size();
    set_isRunning(true);
    set_failure({});
    set_unsent({});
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

void LiveChat::watch(const std::shared_ptr<LiveChat> &other)
{
    if (isRunning() || watched_ == other)
        return;
    if (watched_)
        endWatching();
    set_failure({});
    watched_ = other;
    copied_ = items_.rows().size();
    apart_ = apart_.value_or(copied_);
    const auto copy = [this] { items_.copy(copied_, watched_->items_, watched_->since_); };
    connect(&other->items_, &LiveItems::rowsInserted, this, copy);
    connect(&other->items_, &LiveItems::rowsRemoved, this, copy);
    connect(&other->items_, &LiveItems::dataChanged, this, copy);
    connect(other.get(), &LiveChat::isRunningChanged, this, &LiveChat::endWatching);
    copy();
}

// What the turn said stays here, and what of it the chat holds will be looked up.
void LiveChat::endWatching()
{
    const std::optional<qsizetype> undone = watched_->apart_;
    if (!undone)
        apart_.reset();
    else if (*undone > watched_->since_)
        apart_ = copied_ + *undone - watched_->since_;
    stopWatching();
    refresh();
}

void LiveChat::stopWatching()
{
    watched_->items_.disconnect(this);
    watched_->disconnect(this);
    watched_.reset();
}

void LiveChat::refresh()
{
    if (isRunning() || watched_)
        return;
    errands_.start(lookAgain(revision_), [this](std::future<std::optional<Said>> result) {
        const std::optional<Said> said = result.get();
        if (!said || isRunning() || watched_)
            return;
        revision_ = said->revision;
        set_title(said->title);
        const qsizetype after = items_.rows().size() - apart_.value_or(items_.rows().size());
        take(*said, items_.rows().size() - after);
        if (apart_)
            apart_ = items_.rows().size() - after;
    });
}
