#pragma once

#include <QList>
#include <QString>

// A stretch of a text, in its own units.
struct TextRange {
    qsizetype start = 0;
    qsizetype length = 0;
    qsizetype end() const { return start + length; }
    bool operator==(const TextRange &) const = default;
};

// A text made ready for finding words in it, whatever their letter case and accents. Counting and marking both go by it, so that
// a hit has the same number everywhere.
class FoldedText {
public:
    FoldedText(const QString &text);

    // Every place where the words stand, one after the other without overlap. No words stand nowhere.
    QList<TextRange> all(const FoldedText &words) const;

private:
    QString folded_;
    QList<qsizetype> origins_; // where each unit stood in the text, and the text's end; empty when nothing has moved
};
