/*
 * Walks through a document block by block and joins neighbouring fragments with the same address
 * into one link. Forward, the first match is returned at once; backward, each match replaces the
 * one before until the document ends.
 */
#include "Markdown/TextLinks.h"

#include <QTextBlock>

TextLink TextLinks::next(QQuickTextDocument *document, int from, bool isForward)
{
    TextLink last;
    for (QTextBlock block = document->textDocument()->begin(); block.isValid(); block = block.next()) {
        TextLink link; // may consist of several fragments that look differently
        const auto isWanted = [&] { return !link.address.isEmpty() && (isForward ? link.start >= from : link.end <= from); };
        for (auto part = block.begin(); !part.atEnd(); ++part) {
            const QTextFragment fragment = part.fragment();
            const QString address = fragment.charFormat().anchorHref();
            if (address != link.address) {
                if (isWanted()) {
                    if (isForward)
                        return link;
                    last = link;
                }
                // Plain text gets here with an empty address, which closes the link before it and
                // is itself not wanted.
                link = {.start = fragment.position(), .address = address};
            }
            link.end = fragment.position() + fragment.length();
        }
        if (isWanted()) {
            if (isForward)
                return link;
            last = link;
        }
    }
    return last;
}
