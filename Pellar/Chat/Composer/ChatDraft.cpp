#include "Chat/Composer/ChatDraft.h"

void ChatDraft::setText(const QString &text)
{
    if (text_ == text)
        return;
    text_ = text;
    emit textChanged();
}
