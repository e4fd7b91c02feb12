#pragma once

#include "Platform/Observed.h"

#include <QPointer>
#include <QQuickItem>
#include <QTimer>

// Keeps the end of a list in view while the list grows, until the user scrolls away from there:
//   EndFollower { list: words; end: words.end; isHeld: bar.pressed }
class EndFollower : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QQuickItem *list READ list WRITE setList) // a ListView
    Q_PROPERTY(double end MEMBER end_ WRITE setEnd) // where what it holds ends
    Q_PROPERTY(bool isHeld MEMBER isHeld_ WRITE setHeld) // by its scroll bar
    OBSERVED(bool, isFollowing)
    OBSERVED(bool, isAboveEnd)

public:
    explicit EndFollower(QObject *parent = nullptr);

    QQuickItem *list() const { return list_; }
    void setList(QQuickItem *list);
    void setEnd(double end);
    void setHeld(bool isHeld);

    Q_INVOKABLE void leave() { set_isFollowing(false); } // another place is shown

private:
    double below() const; // how much of it lies below the view
    bool isMoved() const; // by the user
    Q_SLOT void heed();
    Q_SLOT void rest();
    void pull();

    QPointer<QQuickItem> list_;
    double end_ = 0, endBefore_ = 0, heightBefore_ = 0;
    bool isHeld_ = false;
    bool wasNearEnd_ = true;
    QTimer pulling_;
};
