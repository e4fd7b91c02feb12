#include "Markdown/DrawnText.h"

QTextCharFormat DrawnText::format(const TextStyle &style, int size, const Theme &theme)
{
    QTextCharFormat format;
    if (style.isHeading) {
        format.setProperty(QTextFormat::FontPixelSize, 20);
        format.setFontWeight(QFont::Bold);
    }
    if (style.isBold)
        format.setFontWeight(QFont::Bold);
    if (style.isItalic)
        format.setFontItalic(true);
    if (style.isUnderlined)
        format.setFontUnderline(true);
    if (style.isStruck)
        format.setFontStrikeOut(true);
    if (style.isCode) {
        format.setFontFamilies({"JetBrains Mono"});
        format.setFontStyleStrategy(QFont::PreferNoShaping); // or "->" would be an arrow
        format.setProperty(QTextFormat::FontPixelSize, size - 2);
        format.setBackground(theme.primary(0.09));
    }
    if (!style.link.isEmpty()) {
        format.setAnchor(true);
        format.setAnchorHref(style.link);
        format.setForeground(theme.accentInk());
    }
    return format;
}

DrawnText::DrawnText(const StyledText &styled, int size, const Theme &theme)
{
    for (const StyledText::Run &run : styled.runs)
        append(styled.text.mid(run.start, run.length), format(run.style, size, theme));
}

void DrawnText::append(const QString &words, const QTextCharFormat &format)
{
    add({text.size(), words.size()}, format);
    text.append(words);
}

void DrawnText::add(const TextRange &range, const QTextCharFormat &format)
{
    if (range.length > 0 && !format.isEmpty())
        formats.append({int(range.start), int(range.length), format});
}
