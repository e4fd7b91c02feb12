#include "Formats/Documents/TextFlow.h"

void TextFlow::endParagraph()
{
    Frame &frame = frames_.last();
    frame.lines += std::exchange(frame.line, {});
    frame.lines += std::exchange(frame.boxes, {});
}

QStringList TextFlow::end()
{
    if (!frames_.last().cells.isEmpty())
        endRow();
    if (!frames_.last().line.isEmpty() || !frames_.last().boxes.isEmpty())
        endParagraph();
    return frames_.takeLast().lines;
}

void TextFlow::endCell()
{
    if (frames_.size() > 1) {
        const QString text = end().join(' ').simplified();
        frames_.last().cells += text;
    }
}

void TextFlow::closeCell()
{
    Frame &frame = frames_.last();
    frame.cells += std::exchange(frame.line, {}).simplified();
}

void TextFlow::endRow()
{
    Frame &frame = frames_.last();
    frame.lines += std::exchange(frame.cells, {}).join('\t');
}

void TextFlow::endNote()
{
    if (frames_.size() == 1)
        return;
    const QString text = end().join(' ').simplified(), number = '[' + QString::number(notes_.size() + 1) + ']';
    notes_ += number + ' ' + text;
    frames_.last().line += number;
}

void TextFlow::endBox()
{
    if (frames_.size() > 1) {
        const QStringList lines = end();
        frames_.last().boxes += lines;
    }
}

QString TextFlow::text(const QString &last)
{
    while (frames_.size() > 1)
        endBox();
    QStringList lines = end();
    frames_.emplaceBack();
    if (!last.isEmpty())
        lines += last;
    if (!notes_.isEmpty())
        lines += QStringList{""} + notes_;
    return lines.join('\n').trimmed();
}
