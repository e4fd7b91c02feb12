#include "Chat/ChatText.h"

#include "Chat/Finding.h"
#include "Chat/Markdown.h"
#include "Chat/RichDraft.h"
#include "Platform/Text.h"

DrawnText ChatText::message(const QString &text, const QString &finding, int active, const Theme &theme) const
{
    return Finding{finding, active}.marked(DrawnText(RichDraft::rich(text), 15, theme));
}

DrawnText ChatText::thought(const QString &text, const Theme &theme) const
{
    return DrawnText(Markdown::inlined(text.trimmed()), 13, theme);
}

QString ChatText::ago(const QDateTime &at, const QDateTime &now)
{
    const std::chrono::seconds passed(at.secsTo(now));
    return passed < std::chrono::minutes(1) ? "Just now" : Text::relativeTime(-passed);
}
