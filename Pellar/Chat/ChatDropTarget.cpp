#include "Chat/ChatDropTarget.h"

#include "Chat/Composer/Dragged.h"

void ChatDropTarget::dragEnterEvent(QDragEnterEvent *event)
{
    const QList<ChatDrop::Kind> kinds = Dragged::kinds(*event->mimeData());
    if (kinds.isEmpty())
        return event->ignore(); // text, or a link
    const ChatDrop::Verdict verdict = chat_->verdict(kinds);
    set_isAccepted(verdict.isAccepted);
    set_words(verdict.words);
    set_isHeld(true);
    event->accept(); // a refused one too, or nobody would tell when it leaves
}

void ChatDropTarget::dragMoveEvent(QDragMoveEvent *event)
{
    answer(event);
}

void ChatDropTarget::dragLeaveEvent(QDragLeaveEvent *)
{
    set_isHeld(false);
}

void ChatDropTarget::dropEvent(QDropEvent *event)
{
    set_isAccepted(chat_->verdict(Dragged::kinds(*event->mimeData())).isAccepted);
    answer(event);
    set_isHeld(false);
    if (isAccepted())
        errands_.start(Dragged::files(*event->mimeData()), [this](std::future<QStringList> files) { emit taken(files.get()); });
}

void ChatDropTarget::answer(QDropEvent *event)
{
    event->setDropAction(isAccepted() ? Qt::CopyAction : Qt::IgnoreAction);
    event->setAccepted(isAccepted());
}
