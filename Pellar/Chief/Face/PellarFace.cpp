/*
 * Animates a small face by sampling a pose from the clock and painting it only when it differs
 * from the last one. Setters, watch signals, timer ticks and window changes lead to update(),
 * which compares pose(now) with drawn_, asks for a redraw and sets the timer for the next frame
 * that will look different. draw() paints drawn_ and computes no pose itself, so what is compared
 * is what is shown. followWindow() keeps isSeen_, without which the timer stays stopped.
 */
#include "Chief/Face/PellarFace.h"

#include <QPainter>
#include <QPainterPath>
#include <QQuickWindow>
#include <cmath>
#include <numbers>

PellarFace::PellarFace(QQuickItem *parent) : Drawing(parent)
{
    next_.setSingleShot(true);
    next_.setTimerType(Qt::PreciseTimer); // a blink is short
    connect(&next_, &QTimer::timeout, this, &PellarFace::update);
    for (const auto signal : {&FaceWatch::stirred, &FaceWatch::offChanged}) // from now on the watch notes what the user does
        connect(&FaceWatch::shared(), signal, this, &PellarFace::update);
    connect(this, &QQuickItem::visibleChanged, this, &PellarFace::followWindow);
}

void PellarFace::setComposed(bool isComposed)
{
    // Setting the same value again must not touch turned_, or the 300 ms turn in pose() would
    // start over.
    if (isComposed_ == isComposed)
        return;
    isComposed_ = isComposed;
    turned_ = QDateTime::currentDateTimeUtc();
    update();
}

void PellarFace::setBusy(bool isBusy)
{
    isBusy_ = isBusy;
    update();
}

void PellarFace::setStill(bool isStill)
{
    isStill_ = isStill;
    update();
}

void PellarFace::itemChange(ItemChange change, const ItemChangeData &data)
{
    Drawing::itemChange(change, data);
    if (change == ItemSceneChange) {
        // Otherwise the window that the item has left would go on calling followWindow(). The new
        // window is null when the item only leaves its scene.
        disconnect(window_);
        if (data.window)
            window_ = connect(data.window, &QWindow::visibilityChanged, this, &PellarFace::followWindow);
        followWindow();
    }
}

void PellarFace::followWindow()
{
    isSeen_ = isVisible() && window() && window()->isVisible() && window()->visibility() != QWindow::Minimized;
    update();
}

constexpr int frame = 1000 / 30; // milliseconds

void PellarFace::update()
{
    const QDateTime now = QDateTime::currentDateTimeUtc();
    const FacePose pose = this->pose(now);
    if (pose != drawn_) {
        drawn_ = pose;
        redraw();
    }
    // Starting a running timer restarts it, so calls from several signals leave one pending tick.
    isSeen_ && !isStill_ ? next_.start(stillFrames(now) * frame) : next_.stop();
}

// How many frames it takes until the face looks different. Between two blinks it is at rest for seconds, and wakes nobody.
int PellarFace::stillFrames(const QDateTime &now) const
{
    // The search compares with drawn_, so update() has to set that first. It ends at 60 × 33 =
    // 1980 ms, so a resting face is looked at again about every two seconds.
    constexpr int most = 60;
    int frames = 1;
    while (frames < most && pose(now.addMSecs(frames * frame)) == drawn_)
        ++frames;
    return frames;
}

FacePose PellarFace::pose(const QDateTime &at) const
{
    if (isStill_)
        return isComposed_ ? FacePose::attentive() : FacePose::resting();
    // turned_ is invalid until the first change; the 1 then leaves the attentive pose a share of 1
    // - 1 = 0. 75 ms after a change, smoothStep() gets 0.25.
    const double turned = turned_.isValid() ? smoothStep(turned_.msecsTo(at) / 300.0) : 1;
    return FacePose::of(FaceWatch::shared().senses(at, began_, isBusy_)).mixed(FacePose::attentive(), isComposed_ ? turned : 1 - turned);
}

// Where a point of the face lies: it is painted on a sphere, which is seen from far away.
static QPointF at(double longitude, double latitude)
{
    // Angles are in radians and y grows downwards, so a negative latitude lies above the middle:
    // at(0, -0.24) is about (15, 11.8).
    constexpr double middle = 15, radius = 13.4;
    return {middle + radius * std::cos(latitude) * std::sin(longitude), middle + radius * std::sin(latitude)};
}

static QColor faded(QColor ink, double opacity)
{
    ink.setAlphaF(float(ink.alphaF() * std::min(opacity, 1.0)));
    return ink;
}

static void drawEye(QPainter &painter, const FacePose &pose, int side, const QColor &ink)
{
    const double longitude = std::clamp(pose.yaw + 0.27 * side, -1.1, 1.1), latitude = 0.85 * pose.pitch - 0.24;
    const double width = 3.6 * std::max(std::cos(longitude), 0.22), brow = side < 0 ? pose.browLeft : pose.browRight;
    const QPointF low = at(longitude, latitude + 0.215), high = at(longitude, latitude - 0.215), way = low - high;
    // Measured between two points on the sphere, the eye gets flatter towards the rim. Looking
    // straight ahead it is about 3.5 wide and 5.6 high; shut, the floor of 0.3 × 3.5 leaves a bar
    // about 1 high.
    const double height = std::max(pose.eyeOpen * std::hypot(way.x(), way.y()) * (1 + pose.browPresence * (0.2 * brow - 0.1)), 0.3 * width);
    painter.save();
    painter.translate((low + high) / 2);
    painter.rotate(std::atan2(way.y(), way.x()) * 180 / std::numbers::pi - 90);
    painter.setPen(Qt::NoPen);
    painter.setBrush(ink);
    const double radius = std::min(width, height) / 2;
    painter.drawRoundedRect(QRectF(-width / 2, -height / 2, width, height), radius, radius);
    painter.restore();
}

static void drawBrow(QPainter &painter, const FacePose &pose, int side, const QColor &ink)
{
    if (pose.browPresence <= 0.02)
        return;
    const double height = side < 0 ? pose.browLeft : pose.browRight, longitude = std::clamp(pose.yaw + 0.27 * side, -1.1, 1.1);
    const double latitude = 0.85 * pose.pitch - 0.24 - 0.34 - 0.13 * height;
    QPainterPath path(at(longitude - 0.14, latitude));
    path.quadTo(at(longitude, latitude - 0.05 - 0.06 * height), at(longitude + 0.14, latitude));
    painter.strokePath(path, QPen(faded(ink, 0.8 * pose.browPresence), 1.6, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
}

static void drawMouth(QPainter &painter, const FacePose &pose, const QColor &ink)
{
    if (pose.mouthPresence <= 0.02)
        return;
    const double latitude = 0.9 * pose.pitch + 0.34, half = 0.42 * (1 - 0.5 * pose.mouthOpen), curve = latitude + 0.3 * pose.smile;
    const QPointF left = at(pose.yaw - half, latitude), right = at(pose.yaw + half, latitude);
    QPainterPath path(left);
    // The lower lip runs back to the left along its own curve. With mouthOpen at 0 both curves are
    // the same and enclose nothing, so the stroke alone shows the mouth as a line.
    path.quadTo(at(pose.yaw, curve), right);
    path.quadTo(at(pose.yaw, curve + 0.4 * pose.mouthOpen), left);
    path.setFillRule(Qt::WindingFill);
    const QColor colour = faded(ink, pose.mouthPresence);
    painter.fillPath(path, colour);
    painter.strokePath(path, QPen(colour, 1.9, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
}

void PellarFace::draw(QPainter &painter, const QSizeF &size) const
{
    const double scale = std::min(size.width(), size.height()) / 30;
    painter.scale(scale, scale);
    for (const int side : {-1, 1})
        drawEye(painter, drawn_, side, ink());
    for (const int side : {-1, 1})
        drawBrow(painter, drawn_, side, ink());
    drawMouth(painter, drawn_, ink());
}
