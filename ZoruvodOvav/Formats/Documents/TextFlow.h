#pragma once

#include "Formats/Documents/TextLimit.h"

#include <QStringList>

// A document's words as they follow one another: a paragraph is a line, and so is a table's row, with a tab between its cells.
// What stands apart from the text around it (a cell, a note, a box) is gathered by itself and then put in its place.
class TextFlow {
public:
    void add(QStringView text)
    {
        limit_.add(text.size());
        frames_.last().line += text;
    }
    void endParagraph();

    void begin()
    {
        if (frames_.size() > 100) // each hands its text on to the one around it
            throw Failure("The document is too deep to be read: it has a hundred tables, notes or boxes within one another.");
        frames_.emplaceBack();
    }
    void endCell();
    void endRow(); // in the frame around the cells
    void endNote(); // leaves its number in the text, and stands below all of it
    void endBox(); // follows the paragraph in which it hangs

    // A cell that no `begin` opened: all since the last one.
    void closeCell();

    // What is still open ends here, as in a document that breaks off. A last line may tell that; the notes stand below it.
    QString text(const QString &last = {});

private:
    struct Frame {
        QStringList lines{};
        QString line{};
        QStringList cells{};
        QStringList boxes{};
    };
    QStringList end();

    QList<Frame> frames_{{}};
    QStringList notes_;
    TextLimit limit_;
};
