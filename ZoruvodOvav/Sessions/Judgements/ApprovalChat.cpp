#include "Sessions/Judgements/ApprovalChat.h"

#include "Platform/Text.h"

QString ApprovalChat::inWords() const
{
    constexpr int most = 6000; // characters
    const QString latest = Text::isLongerThan(text, most) ? "…" + Text::last(text, most) : text;
    return "The chat is with " + (with.isEmpty() ? "an agent" : with) + ". Its latest part:\n\n" +
        (latest.isEmpty() ? "(nothing said yet)" : latest) + "\n\n";
}
