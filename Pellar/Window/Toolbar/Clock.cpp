#include "Window/Toolbar/Clock.h"

#include "Platform/Text.h"

#include <QDateTime>
#include <sys/timerfd.h>

Clock::Clock(QObject *parent) : QObject(parent)
{
    // Other timers stand still while the computer sleeps.
    minutes_ = Descriptor(::timerfd_create(CLOCK_REALTIME, TFD_NONBLOCK | TFD_CLOEXEC));
    notifier_ = std::make_unique<QSocketNotifier>(minutes_.number, QSocketNotifier::Read);
    connect(notifier_.get(), &QSocketNotifier::activated, this, &Clock::tell);
    connect(this, &Clock::isShownChanged, this, &Clock::tell);
    tell();
}

void Clock::tell()
{
    const QDateTime now = QDateTime::currentDateTime();
    set_date(Text::partsOfTime(now, "EEEMMMd"));
    set_time(Text::partsOfTime(now, "jmm"));
    itimerspec next{};
    if (isShown())
        next.it_value.tv_sec = (now.toSecsSinceEpoch() / 60 + 1) * 60;
    // A timer that is set again has nothing left to be read.
    ::timerfd_settime(minutes_.number, TFD_TIMER_ABSTIME | TFD_TIMER_CANCEL_ON_SET, &next, nullptr);
}
