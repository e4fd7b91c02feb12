#include "Chat/Composer/DraftDropTarget.h"

#include "Chat/Composer/Dragged.h"

void DraftDropTarget::dragEnterEvent(QDragEnterEvent *event)
{
    event->setAccepted(!Dragged::kinds(*event->mimeData()).isEmpty());
}

void DraftDropTarget::dragMoveEvent(QDragMoveEvent *event)
{
    event->setDropAction(Qt::CopyAction); // or the program that they come from takes them for moved
    event->accept();
}

void DraftDropTarget::dropEvent(QDropEvent *event)
{
    event->setDropAction(Qt::CopyAction);
    event->accept();
    attached_->take(Dragged::files(*event->mimeData()));
}
