/*
 * Keeps a text document in step with a table: redraw() makes a grid or resizes the one there,
 * refills cells that differ from the copy of what was filled last, then has the columns sized and
 * the tops of the rows read back. That copy has to describe the grid that is drawn, as a cell's
 * need for filling is judged by it. Later changes of the document's size only lead to a new
 * measuring.
 */
#include "Markdown/TableFill.h"

#include <QAbstractTextDocumentLayout>
#include <QTextCursor>

static constexpr int besides = 12, above = 7; // the room around a cell's words

void TableFill::setDocument(QQuickTextDocument *document)
{
    document_ = document;
    document->textDocument()->setUndoRedoEnabled(false);
    connect(document->textDocument()->documentLayout(), &QAbstractTextDocumentLayout::documentSizeChanged, this, &TableFill::measure);
    redraw();
}

static void fill(QTextTableCell cell, const DrawnText &text, Qt::Alignment alignment)
{
    QTextTableCellFormat around;
    around.setPadding(besides);
    around.setTopPadding(above);
    around.setBottomPadding(above);
    cell.setFormat(around);

    QTextBlockFormat lines;
    lines.setLineHeight(3, QTextBlockFormat::LineDistanceHeight);
    lines.setAlignment(alignment);
    QTextCursor cursor = cell.firstCursorPosition();
    const int start = cursor.position();
    cursor.setPosition(cell.lastCursorPosition().position(), QTextCursor::KeepAnchor);
    // A line separator keeps the words in one block, and as one character stands for one, the
    // ranges of the formats still fit after `start`.
    cursor.insertText(QString(text.text).replace('\n', QChar::LineSeparator), QTextCharFormat());
    cursor.setBlockFormat(lines);
    for (const QTextLayout::FormatRange &range : text.formats) {
        cursor.setPosition(start + range.start);
        cursor.setPosition(start + range.start + range.length, QTextCursor::KeepAnchor);
        cursor.mergeCharFormat(range.format);
    }
}

// Only cells that changed are filled: a table may grow word by word.
void TableFill::redraw()
{
    const int rows = int(table().rows.size()), columns = int(table().columns.size());
    if (!document_ || rows == 0)
        return;
    QTextCursor cursor(document_->textDocument());
    cursor.beginEditBlock();
    // A new grid starts with an empty `filled_`, so that every cell counts as changed; with the
    // same number of columns the old grid only gains or loses rows.
    if (!drawn_ || drawn_->columns() != columns) {
        document_->textDocument()->clear();
        drawn_ = cursor.insertTable(rows, columns);
        filled_ = {};
    }
    drawn_->resize(rows, columns);
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column)
            if (row >= filled_.rows.size() || filled_.rows[row][column] != table().rows[row][column] ||
                filled_.columns[column] != table().columns[column])
                fill(drawn_->cellAt(row, column), table().rows[row][column], table().columns[column]);
    filled_ = table();
    set_hasLinks(std::ranges::any_of(filled_.rows, [](const auto &row) { return std::ranges::any_of(row, &DrawnText::hasLinks); }));
    fit();
    cursor.endEditBlock();
    measure();
}

void TableFill::fit()
{
    const double around = 2 * besides;
    QList<QTextLength> widths;
    double all = 0;
    // Padding is taken off before the room is shared out and given back to each column: three
    // columns in a room of 600 share 600 - 24 * 3 - 2 = 526 for their words, and one given 100
    // becomes 124 wide.
    for (const double width : MarkdownTable::widths(table().natural, room() - around * table().natural.size() - 2, 110)) {
        widths.append(QTextLength(QTextLength::FixedLength, width + around));
        all += width + around;
    }
    set_width(all);
    QTextTableFormat format;
    format.setBorder(0);
    format.setCellSpacing(0);
    format.setCellPadding(0);
    format.setColumnWidthConstraints(widths);
    if (drawn_->format() != format)
        drawn_->setFormat(format);
}

void TableFill::measure()
{
    if (!drawn_)
        return;
    const QAbstractTextDocumentLayout &layout = *document_->textDocument()->documentLayout();
    QList<double> tops;
    // The first block of a cell begins below the padding, so this is taken off to get where the
    // row begins.
    for (int row = 0; row < drawn_->rows(); ++row)
        tops.append(layout.blockBoundingRect(drawn_->cellAt(row, 0).firstCursorPosition().block()).top() - above);
    set_tops(tops);
}
