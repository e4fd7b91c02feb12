#include "Chief/Face/FaceWatch.h"

#include "Platform/Names.h"
#include "Platform/Preferences.h"

#include <QGuiApplication>
#include <QWindow>

template <>
inline constexpr auto namesOf<FaceBehavior::Value> = std::array{"lively", "sleepy", "reactions"};

static constexpr char key[] = "faceBehaviorsOff";

double smoothStep(double x)
{
    const double within = x > 0 ? std::min(x, 1.0) : 0; // also for what is no number
    return within * within * (3 - 2 * within);
}

static double seconds(const QDateTime &from, const QDateTime &to)
{
    return from.msecsTo(to) / 1000.0;
}

FaceSenses::Sleepiness FaceSenses::sleepiness() const
{
    if (isBusy)
        return {};
    // Whoever comes back sees the face wake up.
    const bool isWaking = idle < 0.5 && idle < slept;
    const double pause = isWaking ? slept : idle, strength = isWaking ? 1 - smoothStep(2 * idle) : 1;
    return {smoothStep((pause - 600) / 120) * strength, smoothStep((pause - 1200) / 120) * strength};
}

FaceWatch &FaceWatch::shared()
{
    static FaceWatch watch;
    return watch;
}

FaceWatch::FaceWatch(const QDateTime &now) : done_(now)
{
    QSet<FaceBehavior::Value> off;
    for (const QString &name : Preferences::shared().value(key).toStringList())
        if (const auto behavior = valueNamed<FaceBehavior::Value>(name))
            off.insert(*behavior);
    set_off(off);
    qApp->installEventFilter(this);
}

void FaceWatch::turn(FaceBehavior::Value behavior, bool isOn)
{
    QSet<FaceBehavior::Value> off = this->off();
    isOn ? void(off.remove(behavior)) : void(off.insert(behavior));
    set_off(off);
    QStringList names;
    for (const FaceBehavior::Value one : off)
        names += nameOf(one);
    names.sort();
    Preferences::shared().set(key, names);
}

FaceSenses FaceWatch::senses(const QDateTime &at, const QDateTime &since, bool isBusy) const
{
    FaceSenses senses{.time = std::max(0.0, seconds(since, at)),
        .on = QSet<FaceBehavior::Value>{FaceBehavior::Lively, FaceBehavior::Sleepy, FaceBehavior::Reactions} - off(),
        .idle = std::max(0.0, seconds(done_, at)),
        .slept = slept_,
        .isBusy = isBusy};
    if (event_) {
        senses.event = event_->first;
        senses.eventAge = seconds(event_->second, at);
    }
    return senses;
}

void FaceWatch::note(const FaceNews &news, const FaceNews &before, const QDateTime &now)
{
    if (news.failed > before.failed || news.keysInTrouble > before.keysInTrouble)
        event_ = {FaceEvent::Trouble, now};
    else if (news.awaiting > before.awaiting)
        event_ = {FaceEvent::Asked, now};
    else if (news.working < before.working)
        event_ = {FaceEvent::Finished, now};
    emit stirred();
}

void FaceWatch::touch(const QDateTime &now)
{
    slept_ = seconds(done_, now);
    done_ = now;
    emit stirred();
}

bool FaceWatch::eventFilter(QObject *receiver, QEvent *event)
{
    // The same event goes on to the items of the window afterwards.
    const QEvent::Type type = event->type();
    if ((type == QEvent::MouseButtonPress || type == QEvent::KeyPress || type == QEvent::Wheel) && qobject_cast<QWindow *>(receiver))
        touch();
    return false;
}
