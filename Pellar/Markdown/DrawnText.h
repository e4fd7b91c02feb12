#pragma once

#include "Markdown/StyledText.h"
#include "Platform/FoldedText.h"
#include "Platform/Record.h"
#include "Themes/Theme.h"

#include <QTextLayout>

// A text with all that a view needs to draw it. StyledWords shows it.
struct DrawnText {
    Q_GADGET
    FIELD(QString, text)
public:
    QList<QTextLayout::FormatRange> formats{}; // where they overlap, the later one holds

    DrawnText() = default;
    explicit DrawnText(const QString &text) : text(text) { }
    // The size is that of the plain words in it.
    DrawnText(const StyledText &text, int size, const Theme &theme);

    bool hasLinks() const
    {
        return std::ranges::any_of(formats, [](const QTextLayout::FormatRange &range) { return range.format.isAnchor(); });
    }
    void append(const QString &words, const QTextCharFormat &format);
    void add(const TextRange &range, const QTextCharFormat &format);
    static QTextCharFormat format(const TextStyle &style, int size, const Theme &theme);

    bool operator==(const DrawnText &) const = default;
};
