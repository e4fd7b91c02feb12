#pragma once

#include <QQuickItem>

// What the Escape or the Return key does while the view around it is on screen, wherever the keyboard is, in a text field too.
// Of several in a window the topmost answers. A box of several lines keeps its Return key, a menu and a focused button theirs.
class KeyAnswer : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(int key MEMBER key_)

public:
    using QQuickItem::QQuickItem;

    Q_SIGNAL void pressed();

protected:
    void itemChange(ItemChange change, const ItemChangeData &data) override;

private:
    friend class KeyDesk;
    int key_ = 0;
};
