#include "Markdown/DrawnText.h"

#include <QRegularExpression>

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

// Emoji of several characters, or with one that asks for a picture. The text's own font would be taken for what it has of them.
static QList<TextRange> emojiIn(const QString &text)
{
    static constexpr char16_t marks[]{0xfe0f, 0x200d, 0x20e3, 0xd83c}; // the last begins the colours of skin, among others
    if (std::ranges::find_first_of(text, marks) == text.end())
        return {};
    static const QString sign = R"([#*0-9\x{a9}\x{ae}\x{203c}-\x{3299}\x{1f000}-\x{1faff}])",
                         mark = R"([\x{fe0f}\x{20e3}\x{1f3fb}-\x{1f3ff}\x{e0020}-\x{e007f}])";
    static const QRegularExpression emoji(QString("%1(?:%2+(?:\\x{200d}%1%2*)*|(?:\\x{200d}%1%2*)+)").arg(sign, mark));
    QList<TextRange> found;
    for (auto match = emoji.globalMatch(text); match.hasNext();) {
        const QRegularExpressionMatch one = match.next();
        found.append({one.capturedStart(), one.capturedLength()});
    }
    return found;
}

void DrawnText::append(const QString &words, const QTextCharFormat &format)
{
    add({text.size(), words.size()}, format);
    QTextCharFormat picture;
    picture.setFontFamilies({"Noto Color Emoji"});
    picture.setFontStyleStrategy(QFont::NoFontMerging); // or another font would have a part of it
    for (const TextRange &emoji : emojiIn(words))
        add({text.size() + emoji.start, emoji.length}, picture);
    text.append(words);
}

void DrawnText::add(const TextRange &range, const QTextCharFormat &format)
{
    if (range.length > 0 && !format.isEmpty())
        formats.append({int(range.start), int(range.length), format});
}
