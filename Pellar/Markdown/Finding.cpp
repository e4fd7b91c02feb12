#include "Markdown/Finding.h"

DrawnText Finding::marked(DrawnText text, int first) const
{
    if (words.isEmpty())
        return text;
    for (const TextRange &hit : FoldedText(text.text).all(words)) {
        QTextCharFormat format;
        if (first++ == active) {
            format.setBackground(QColor::fromRgbF(1, 0.58, 0.04));
            format.setForeground(Qt::black);
        } else {
            format.setBackground(QColor::fromRgbF(1, 0.84, 0, 0.36));
        }
        text.add(hit, format);
    }
    return text;
}
