#pragma once

#include <QPointer>
#include <QQuickItem>

// Makes the rows of a list or a grid one stop for the Tab key, which then goes on through what stands in that row. The arrow keys, Home
// and End go to other rows. When the row with the keyboard is removed, its neighbour has it, or what comes after the list.
class RowStop : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QQuickItem *view READ view WRITE setView REQUIRED) // a ListView, a GridView or a RowColumn
    Q_PROPERTY(bool isChat MEMBER isChat_) // what is new stands at the end

public:
    using QQuickItem::QQuickItem;

    QQuickItem *view() const { return view_; }
    void setView(QQuickItem *view);

    // The row isn't near the view, and somebody else has to scroll there: this view isn't interactive.
    Q_SIGNAL void missed(int row);
    // The row with the keyboard has moved, as others came or went, or all are ordered anew.
    Q_SIGNAL void moved(qreal distance);

protected:
    void itemChange(ItemChange change, const ItemChangeData &data) override;
    bool eventFilter(QObject *target, QEvent *event) override;

private:
    void follow();
    void tellPlace();
    void recover();
    void enter();
    bool pass(bool isForward);
    bool step(int key);
    void go(int row, int by);
    QQuickItem *content() const;
    int count() const;
    QQuickItem *row(int index) const;
    QQuickItem *stopNear(int row) const;
    QQuickItem *rowAround(QQuickItem *item) const;
    int place(const QQuickItem *row) const; // -1 for one that is on its way out
    int entry() const;

    QPointer<QQuickItem> view_, focused_, last_; // what has the keyboard here, and had it last
    QPointer<QQuickItem> before_; // what had it, anywhere in the window
    QMetaObject::Connection following_, moving_,
        asking_; // the last while a menu or a question of a row has the keyboard, and until somebody has
    qreal top_ = 0; // of the row that has it
    bool isChat_ = false;
    int at_ = -1; // the row in which the keyboard is, or was last
    int entry_ = -1; // the one in which it belongs, as it has just come
};
