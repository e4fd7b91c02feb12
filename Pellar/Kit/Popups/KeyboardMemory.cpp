#include "Kit/Popups/KeyboardMemory.h"

#include "Kit/Popups/Keyboard.h"

#include <QQuickWindow>

static bool isIn(const QQuickItem *item, const QQuickItem *around)
{
    return item && around && (item == around || around->isAncestorOf(item));
}

KeyboardMemory::KeyboardMemory(QQuickItem *parent) : QQuickItem(parent)
{
    waiting_.setSingleShot(true);
    waiting_.setInterval(50);
    connect(&waiting_, &QTimer::timeout, this, &KeyboardMemory::goOn);
}

QQuickItem *KeyboardMemory::focused() const
{
    return window() ? window()->activeFocusItem() : nullptr;
}

void KeyboardMemory::itemChange(ItemChange change, const ItemChangeData &data)
{
    if (change == ItemSceneChange) {
        disconnect(following_);
        if (data.window)
            following_ = connect(data.window, &QQuickWindow::activeFocusItemChanged, this, &KeyboardMemory::follow);
    }
    QQuickItem::itemChange(change, data);
}

void KeyboardMemory::setOn(bool isOn)
{
    isOn_ = isOn;
    if (isOn)
        QMetaObject::invokeMethod(this, &KeyboardMemory::come, Qt::QueuedConnection);
}

void KeyboardMemory::follow()
{
    note();
    QMetaObject::invokeMethod(this, &KeyboardMemory::note, Qt::QueuedConnection); // when the control knows how the keyboard came to it
    if (isHere_ && !Keyboard::isHeld(focused()))
        waiting_.start();
}

void KeyboardMemory::note()
{
    QQuickItem *now = focused();
    if (!Keyboard::isHeld(now) || (Keyboard::isInPopup(now) && !Keyboard::isInPopup(page_)))
        return;
    isHere_ = isIn(now, page_);
    isNear_ = page_ && (isIn(now, page_->parentItem()) || now == door_);
    if (isHere_ && last_ != now) {
        if (last_)
            disconnect(last_, nullptr, &waiting_, nullptr);
        last_ = now;
        connect(now, &QObject::destroyed, &waiting_, qOverload<>(&QTimer::start));
    }
    const QVariant reason = now->property("focusReason");
    if (isNear_)
        reason_ = reason.isValid() ? Qt::FocusReason(reason.toInt()) : Qt::OtherFocusReason;
}

void KeyboardMemory::goOn()
{
    if (isOn_ && isHere_ && !Keyboard::isHeld(focused()) && !isIn(last_, page_))
        begin();
}

void KeyboardMemory::come()
{
    if (!isOn_ || !isNear_ || Keyboard::isHeld(focused()))
        return;
    if (last_ && last_->isVisible() && last_->isEnabled())
        last_->forceActiveFocus(reason_);
    else
        begin();
}

void KeyboardMemory::begin()
{
    if (reason_ != Qt::TabFocusReason && reason_ != Qt::BacktabFocusReason)
        return; // nobody would see where it is: the next Return would press something at random
    QQuickItem *first = page_->nextItemInFocusChain();
    if (isIn(first, page_))
        first->forceActiveFocus(reason_);
    else if (QQuickItem *before = page_->nextItemInFocusChain(false)) // such as the list that it was opened from
        before->forceActiveFocus(Qt::BacktabFocusReason);
}
