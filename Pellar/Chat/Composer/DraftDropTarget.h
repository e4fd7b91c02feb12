#pragma once

#include "Chat/Composer/AttachedFiles.h"

// Lets what can go with a message be dropped into one that is being written.
class DraftDropTarget : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(AttachedFiles *attached MEMBER attached_ REQUIRED)

public:
    explicit DraftDropTarget(QQuickItem *parent = nullptr) : QQuickItem(parent) { setFlag(ItemAcceptsDrops); }

protected:
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragMoveEvent(QDragMoveEvent *event) override;
    void dropEvent(QDropEvent *event) override;

private:
    AttachedFiles *attached_ = nullptr;
};
