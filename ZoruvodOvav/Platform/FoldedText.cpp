#include "Platform/FoldedText.h"

#include <algorithm>

// The letter without its accents, in lower case; 0 for an accent that stands by itself. In Turkish "ı" is the small form of "I".
static char32_t folded(char32_t letter)
{
    while (QChar::decompositionTag(letter) == QChar::Canonical) {
        const QList<uint> parts = QChar::decomposition(letter).toUcs4();
        if (parts.size() > 1 && QChar::category(parts[1]) != QChar::Mark_NonSpacing)
            break; // a syllable made of letters
        letter = parts[0];
    }
    return QChar::category(letter) == QChar::Mark_NonSpacing ? 0 : letter == U'ı' ? U'i' : QChar::toCaseFolded(letter);
}

FoldedText::FoldedText(const QString &text)
{
    const bool isPlain = std::all_of(text.begin(), text.end(), [](QChar unit) { return unit.unicode() < 0x80; });
    if (isPlain) {
        folded_ = text.toLower();
        return;
    }
    folded_.reserve(text.size());
    origins_.reserve(text.size() + 1);
    qsizetype at = 0;
    for (const char32_t letter : text.toUcs4()) {
        if (const char32_t plain = folded(letter))
            for (const char16_t unit : QChar::fromUcs4(plain)) {
                folded_.append(unit);
                origins_.append(at);
            }
        at += QChar::requiresSurrogates(letter) ? 2 : 1;
    }
    origins_.append(text.size());
}

QList<TextRange> FoldedText::all(const FoldedText &words) const
{
    QList<TextRange> found;
    const qsizetype length = words.folded_.size();
    if (length == 0)
        return found;
    for (qsizetype at = folded_.indexOf(words.folded_); at >= 0; at = folded_.indexOf(words.folded_, at + length)) {
        const qsizetype start = origins_.isEmpty() ? at : origins_[at];
        const qsizetype end = origins_.isEmpty() ? at + length : origins_[at + length];
        found.append({start, end - start});
    }
    return found;
}
