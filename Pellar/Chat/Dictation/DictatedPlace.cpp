#include "Chat/Dictation/DictatedPlace.h"

#include "Platform/Text.h"

#include <QQuickTextDocument>
#include <QTextDocument>

void DictatedPlace::begin()
{
    written_.clear();
    done_ = 0;
    revision_ = -1;
}

void DictatedPlace::put(QQuickItem *area, const QString &words)
{
    QTextDocument *document = area->property("textDocument").value<QQuickTextDocument *>()->textDocument();
    QTextCursor cursor(document);
    cursor.movePosition(QTextCursor::End);
    cursor.setPosition(std::max(0, cursor.position() - int(written_.size())), QTextCursor::KeepAnchor);
    if (cursor.selectedText() != written_) { // the user has mended it
        done_ += Text::words(written_).size();
        cursor.movePosition(QTextCursor::End);
        written_.clear();
    }
    QString next = Text::words(words).mid(done_).join(' ');
    if (next == written_)
        return;

    // What both guesses begin with stays, so that a caret in it stays, too.
    qsizetype same = 0;
    while (same < written_.size() && same < next.size() && written_[same] == next[same])
        ++same;
    const int end = document->characterCount() - 1, from = end - int(written_.size() - same);
    const bool isNext = document == document_ && document->revision() == revision_;
    isNext ? cursor.joinPreviousEditBlock() : cursor.beginEditBlock();
    cursor.setPosition(from);
    cursor.setPosition(end, QTextCursor::KeepAnchor);
    QString rest = next.mid(same);
    if (written_.isEmpty() && !rest.isEmpty() && from > 0 && !document->characterAt(from - 1).isSpace())
        cursor.insertText(" " + rest);
    else
        cursor.insertText(rest);
    cursor.endEditBlock();
    written_ = next;
    document_ = document;
    revision_ = document->revision();
}
