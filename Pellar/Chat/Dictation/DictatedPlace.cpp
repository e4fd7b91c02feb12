#include "Chat/Dictation/DictatedPlace.h"

#include "Platform/Text.h"

#include <QQuickTextDocument>
#include <QTextDocument>

static QTextDocument *documentOf(QQuickItem *area)
{
    return area->property("textDocument").value<QQuickTextDocument *>()->textDocument();
}

void DictatedPlace::begin(QQuickItem *area)
{
    written_.clear();
    done_ = 0;
    document_ = documentOf(area);
    revision_ = document_->revision();
}

// Where the last guess begins. Nothing when it isn't there any more, since the user has mended it.
std::optional<int> DictatedPlace::placeIn(QTextDocument *document) const
{
    const int end = document->characterCount() - 1, length = int(written_.size());
    // In the box's other form, and in a text that was put there anew, it is at the end.
    for (const int start : {!start_.isNull() && start_.document() == document ? start_.position() : -1, end - length}) {
        if (start < 0 || start + length > end)
            continue;
        QTextCursor guess(document);
        guess.setPosition(start);
        guess.setPosition(start + length, QTextCursor::KeepAnchor);
        if (guess.selectedText() == written_)
            return start;
    }
    return {};
}

void DictatedPlace::put(QQuickItem *area, const QString &words, bool isSettled)
{
    QTextDocument *document = documentOf(area);
    const std::optional<int> known = placeIn(document);
    if (std::exchange(isSettled_, isSettled) || !known) {
        done_ += Text::words(written_).size();
        written_.clear();
    }
    const int caret = area->property("cursorPosition").toInt(), end = document->characterCount() - 1;
    if (written_.isEmpty())
        typing_ = caret == end && document == document_ && document->revision() != revision_ ? caret : -1;
    if (const QString next = Text::words(words).mid(done_).join(' '); next != written_)
        write(next, written_.isEmpty() ? end : *known, document);
    if (caret == typing_)
        area->setProperty("cursorPosition", isSettled ? document->characterCount() - 1 : caret);
}

void DictatedPlace::write(const QString &next, int start, QTextDocument *document)
{
    QTextCursor cursor(document);
    const bool isNext = !written_.isEmpty() && document == document_ && document->revision() == revision_;
    isNext ? cursor.joinPreviousEditBlock() : cursor.beginEditBlock();
    if (written_.isEmpty() && start > 0 && !document->characterAt(start - 1).isSpace()) {
        cursor.setPosition(start++);
        cursor.insertText(" ");
    }
    // What both guesses begin with stays, so that a caret in it stays, too.
    int same = 0;
    while (same < written_.size() && same < next.size() && written_[same] == next[same])
        ++same;
    cursor.setPosition(start + same);
    cursor.setPosition(start + int(written_.size()), QTextCursor::KeepAnchor);
    cursor.insertText(next.mid(same));
    cursor.endEditBlock();
    written_ = next;
    start_ = QTextCursor(document);
    start_.setPosition(start);
    document_ = document;
    revision_ = document->revision();
}
