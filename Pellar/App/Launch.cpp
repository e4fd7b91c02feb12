#include "App/Launch.h"

#include "Platform/Trouble.h"

constexpr int movesPerStep = 6;

Launch::Launch(const QList<LaunchStep> &steps, std::chrono::milliseconds pace) : status_("Starting…"), steps_(steps)
{
    QList<LaunchCheck> checks;
    for (const LaunchStep &step : steps)
        checks.append({.id = step.id, .title = step.title});
    checks_.show(checks);
    pace_.setTimerType(Qt::PreciseTimer);
    pace_.setInterval(pace / movesPerStep);
    connect(&pace_, &QTimer::timeout, this, &Launch::move);
}

void Launch::run()
{
    if (std::exchange(hasBegun_, true))
        return;
    begin();
}

void Launch::begin()
{
    if (step_ == steps_.size()) {
        set_progress(1);
        set_status("Ready");
        emit ended();
        return;
    }
    LaunchCheck check = checks_.rows()[step_];
    check.isRunning = true;
    checks_.change(step_, check);
    set_status(steps_[step_].doing + "…");
    found_.reset();
    moves_ = 0;
    pace_.start();
    work_ = Errand(steps_[step_].work, [this](std::future<QString> found) {
        if (const QString trouble = troubleWith([&] { found_ = found.get(); }); !trouble.isEmpty())
            found_ = trouble;
        finish();
    });
}

void Launch::move()
{
    ++moves_;
    set_progress((double(moves_) / movesPerStep + step_) / steps_.size());
    if (moves_ < movesPerStep)
        return;
    pace_.stop();
    finish();
}

// A step ends when its work and its moves have.
void Launch::finish()
{
    if (pace_.isActive() || !found_)
        return;
    LaunchCheck check = checks_.rows()[step_];
    check.isRunning = false;
    check.isDone = true;
    check.found = *found_;
    checks_.change(step_, check);
    ++step_;
    begin();
}
