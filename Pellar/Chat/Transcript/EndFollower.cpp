#include "Chat/Transcript/EndFollower.h"

static constexpr double near = 32; // to the end, as far as the user is concerned

EndFollower::EndFollower(QObject *parent) : QObject(parent)
{
    isFollowing_ = true;
    pulling_.setSingleShot(true);
    connect(&pulling_, &QTimer::timeout, this, &EndFollower::pull);
}

void EndFollower::setList(QQuickItem *list)
{
    list_ = list;
    connect(list, &QQuickItem::heightChanged, this, &EndFollower::heed);
    connect(list, SIGNAL(contentYChanged()), this, SLOT(heed()));
    connect(list, SIGNAL(movementEnded()), this, SLOT(rest()));
    heed();
}

void EndFollower::setEnd(double end)
{
    end_ = end;
    heed();
}

void EndFollower::setHeld(bool isHeld)
{
    isHeld_ = isHeld;
    if (!isHeld)
        rest();
}

double EndFollower::below() const
{
    return end_ - list_->property("contentY").toDouble() - list_->height();
}

bool EndFollower::isMoved() const
{
    return isHeld_ || list_->property("moving").toBool();
}

// What has changed decides: when nothing but the place did, the user scrolled.
void EndFollower::heed()
{
    if (!list_ || list_->height() <= 0)
        return;
    const bool isNearEnd = below() < near, hasGrown = endBefore_ != end_ || heightBefore_ != list_->height();
    endBefore_ = end_;
    heightBefore_ = list_->height();
    if (!hasGrown) {
        // On the way to the end the list also moves by itself, when it rounds its place.
        if (!pulling_.isActive() || isMoved())
            set_isFollowing(isNearEnd);
        wasNearEnd_ = isNearEnd;
    } else if (!isMoved()) { // or a line that arrives would undo a turn of the wheel
        if (isFollowing() || wasNearEnd_) {
            set_isFollowing(true);
            pulling_.start();
        }
        wasNearEnd_ = isNearEnd;
    }
    set_isAboveEnd(!isNearEnd);
}

void EndFollower::rest()
{
    if (isFollowing())
        pulling_.start();
}

void EndFollower::pull()
{
    if (!list_ || !isFollowing() || isMoved())
        return; // the user has scrolled meanwhile
    const double before = below();
    QMetaObject::invokeMethod(list_, "positionViewAtEnd");
    set_isFollowing(true);
    if (below() >= 1 && below() != before)
        pulling_.start(); // rows that came into view were higher than thought
}
