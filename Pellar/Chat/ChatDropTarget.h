#pragma once

#include "Chat/Conversation.h"

#include <QQuickItem>

// Lets pictures and PDFs be dropped on all that lies in it, as far as the chat takes them.
class ChatDropTarget : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(Conversation *chat MEMBER chat_ REQUIRED)
    OBSERVED(bool, isHeld) // something is dragged over it
    OBSERVED(bool, isAccepted) // and may be dropped
    OBSERVED(QString, words) // what would come of it

public:
    explicit ChatDropTarget(QQuickItem *parent = nullptr) : QQuickItem(parent) { setFlag(ItemAcceptsDrops); }

    Q_SIGNAL void taken(); // what was dropped, into the chat's draft

protected:
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragMoveEvent(QDragMoveEvent *event) override;
    void dragLeaveEvent(QDragLeaveEvent *event) override;
    void dropEvent(QDropEvent *event) override;

private:
    void answer(QDropEvent *event);

    Conversation *chat_ = nullptr;
};
