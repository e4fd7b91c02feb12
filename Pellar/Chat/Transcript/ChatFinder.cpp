#include "Chat/Transcript/ChatFinder.h"

#include <QElapsedTimer>

// Longer ago than so many entries, nothing is looked for.
static constexpr int most = 2000;

static QList<LiveItem> latest(const QList<ChatLine> &lines)
{
    QList<LiveItem> entries; // the newest first
    for (auto line = lines.rbegin(); line != lines.rend() && entries.size() < most; ++line) {
        if (const auto *entry = std::get_if<LiveItem>(&line->shown))
            entries.append(*entry);
        else if (const auto *activity = std::get_if<ChatActivity>(&line->shown))
            std::copy(activity->steps.rbegin(), activity->steps.rend(), std::back_inserter(entries));
    }
    std::reverse(entries.begin(), entries.end());
    return entries;
}

ChatFinder::ChatFinder(QObject *parent) : QObject(parent)
{
    changed_.setSingleShot(true);
    connect(&changed_, &QTimer::timeout, this, &ChatFinder::find);
    connect(&reading_, &QTimer::timeout, this, &ChatFinder::readOn);
}

void ChatFinder::setLines(ChatLines *lines)
{
    if (lines_)
        lines_->disconnect(this);
    lines_ = lines;
    if (lines) {
        const auto again = [this] {
            if (!words_.isEmpty())
                changed_.start();
        };
        connect(lines, &QAbstractItemModel::dataChanged, this, again);
        connect(lines, &QAbstractItemModel::rowsInserted, this, again);
        connect(lines, &QAbstractItemModel::rowsRemoved, this, again);
    }
    find();
}

void ChatFinder::prepare()
{
    unread_ = lines_ ? latest(lines_->rows()) : QList<LiveItem>();
    reading_.start();
}

// A little at a time, between two pictures.
void ChatFinder::readOn()
{
    QElapsedTimer time;
    for (time.start(); !unread_.isEmpty() && time.elapsed() < 3; unread_.removeLast())
        search_.read(unread_.last());
    if (unread_.isEmpty())
        reading_.stop();
}

void ChatFinder::setWords(const QString &words)
{
    if (words_ == words.trimmed())
        return;
    words_ = words.trimmed();
    emit wordsChanged();
    find();
    if (!hits_.isEmpty())
        go(int(hits_.size()) - 1);
}

void ChatFinder::step(bool forward)
{
    const int all = int(hits_.size());
    if (all > 0)
        go((place() + (forward ? 1 : all - 1)) % all);
}

void ChatFinder::find()
{
    hits_ = lines_ && !words_.isEmpty() ? search_.hits(words_, latest(lines_->rows())) : QList<ChatHit>();
    set_count(int(hits_.size()));
    set_place(std::clamp(place(), 0, std::max(0, count() - 1)));
    set_at(hits_.isEmpty() ? QVariant() : QVariant::fromValue(hits_[place()]));
}

void ChatFinder::go(int place)
{
    set_place(place);
    set_at(QVariant::fromValue(hits_[place]));
    emit came();
}
