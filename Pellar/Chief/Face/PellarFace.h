#pragma once

#include "Chief/Face/FacePose.h"
#include "Themes/Drawing.h"
#include "Themes/Motion.h"

#include <QTimer>

// The face of the Chief of Staff: two eyes, brows and a mouth, which move by themselves. It is drawn only while it can be seen, and
// only when it has changed.
//   PellarFace { width: 30; height: 30; ink: Theme.primary(0.9); isComposed: panel.isOpen; isBusy: …; isStill: Motion.isReduced }
class PellarFace : public Drawing {
    Q_OBJECT
    QML_ELEMENT
    DRAWN(QColor, ink)
    Q_PROPERTY(bool isComposed READ isComposed WRITE setComposed) // it pays attention
    Q_PROPERTY(bool isBusy MEMBER isBusy_ WRITE setBusy)
    Q_PROPERTY(bool isStill MEMBER isStill_ WRITE setStill)

public:
    explicit PellarFace(QQuickItem *parent = nullptr);

    bool isComposed() const { return isComposed_; }
    void setComposed(bool isComposed);
    void setBusy(bool isBusy);
    void setStill(bool isStill);
    FacePose pose(const QDateTime &at) const;

protected:
    void draw(QPainter &painter, const QSizeF &size) const override;
    void itemChange(ItemChange change, const ItemChangeData &data) override;

private:
    void update();
    void followWindow();
    int stillFrames(const QDateTime &now) const;

    bool isComposed_ = false, isBusy_ = false, isStill_ = false, isSeen_ = false;
    const QDateTime began_ = QDateTime::currentDateTimeUtc();
    QDateTime turned_; // when it last began or stopped to pay attention
    FacePose drawn_;
    QTimer next_; // picture, while the face can be seen
    QMetaObject::Connection window_;
};
