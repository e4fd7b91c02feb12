#include "Markdown/TextFill.h"

#include <QQuickItem>
#include <QTextCursor>

constexpr int longText = 10'000;

// How far two texts look the same from their start.
static int sameStart(const DrawnText &left, const DrawnText &right)
{
    int same = std::mismatch(left.text.begin(), left.text.end(), right.text.begin(), right.text.end()).first - left.text.begin();
    const auto [other, another] = std::mismatch(left.formats.begin(), left.formats.end(), right.formats.begin(), right.formats.end());
    for (auto format = other; format != left.formats.end(); ++format)
        same = std::min(same, format->start);
    for (auto format = another; format != right.formats.end(); ++format)
        same = std::min(same, format->start);
    return same;
}

// What can be drawn of a text: above some 750,000 pixels, Qt's layout comes to no end.
static DrawnText drawable(DrawnText text, bool wraps)
{
    constexpr qsizetype mostRows = 25'000, letters = 50; // in a narrow row
    qsizetype end = 0;
    for (qsizetype rows = 0; rows < mostRows && end < text.text.size(); ++rows) {
        const qsizetype line = text.text.indexOf('\n', end);
        const qsizetype next = line < 0 ? text.text.size() : line + 1;
        end = wraps ? std::min(next, end + letters) : next;
    }
    if (end == text.text.size())
        return text;
    text.text.truncate(end);
    text.text.append("…");
    text.formats.removeIf([end](const QTextLayout::FormatRange &range) { return range.start >= end; });
    for (QTextLayout::FormatRange &range : text.formats)
        range.length = std::min(range.length, int(end) - range.start);
    return text;
}

void TextFill::setDocument(QQuickTextDocument *document)
{
    document_ = document;
    document->textDocument()->setUndoRedoEnabled(false);
    redraw();
}

// What stays the same isn't touched: a word more costs as much as a word, and a selection survives it.
void TextFill::redraw()
{
    if (!document_)
        return;
    const DrawnText text = drawable(this->text(), wraps());
    const int same = sameStart(filled_, text);
    QTextCursor cursor(document_->textDocument());
    cursor.beginEditBlock();
    QTextBlockFormat lines;
    lines.setLineHeight(lineSpacing(), QTextBlockFormat::LineDistanceHeight);
    if (cursor.blockFormat() != lines) {
        cursor.select(QTextCursor::Document);
        cursor.setBlockFormat(lines);
    }
    cursor.setPosition(same);
    cursor.movePosition(QTextCursor::End, QTextCursor::KeepAnchor);
    cursor.insertText(text.text.mid(same), QTextCharFormat());
    for (const QTextLayout::FormatRange &range : text.formats) {
        const int end = range.start + range.length;
        if (end <= same)
            continue;
        cursor.setPosition(std::max(range.start, same));
        cursor.setPosition(end, QTextCursor::KeepAnchor);
        cursor.mergeCharFormat(range.format);
    }
    cursor.endEditBlock();
    filled_ = text;
    set_hasLinks(filled_.hasLinks());
    // Of a long text only what is in view is drawn. A TextEdit sees to that by itself when it is given its text.
    if (auto *view = qobject_cast<QQuickItem *>(document_->parent()))
        view->setFlag(QQuickItem::ItemObservesViewport, filled_.text.size() > longText);
}
