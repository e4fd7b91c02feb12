/*
 * Builds a text piece by piece, lengthening the last run when the new words share its style.
 */
#include "Markdown/StyledText.h"

void StyledText::append(const QString &words, const TextStyle &style)
{
    if (words.isEmpty())
        return;
    if (!runs.isEmpty() && runs.last().style == style)
        runs.last().length += words.size();
    else
        runs.append({text.size(), words.size(), style});
    text.append(words);
}
