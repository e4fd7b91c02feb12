#pragma once

#include <QPointer>
#include <QQuickItem>
#include <QTimer>

// Takes the keyboard along between pages that share a place, and back to where it was in a page that was left. When the control that has
// it goes while its page stays, the page's first one has it, or what comes before the page:
//   KeyboardMemory { page: page; isOn: page.isShown }
class KeyboardMemory : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(QQuickItem *page MEMBER page_ REQUIRED)
    Q_PROPERTY(QQuickItem *door MEMBER door_) // a control elsewhere that brings the page
    Q_PROPERTY(bool isOn READ isOn WRITE setOn)

public:
    explicit KeyboardMemory(QQuickItem *parent = nullptr);

    bool isOn() const { return isOn_; }
    void setOn(bool isOn);

protected:
    void itemChange(ItemChange change, const ItemChangeData &data) override;

private:
    QQuickItem *focused() const;
    void follow();
    void note();
    void goOn();
    void come();
    void begin();

    QPointer<QQuickItem> page_, door_, last_; // had the keyboard in this page
    QMetaObject::Connection following_;
    QTimer waiting_; // until a list has had the time to go on beside a row that is gone
    Qt::FocusReason reason_ = Qt::OtherFocusReason; // for which it was had last
    bool isOn_ = false;
    bool isHere_ = false; // it is in this page, or was until its control went
    bool isNear_ = false; // or in another one that shares the place, or at the door
};
