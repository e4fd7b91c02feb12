/*
 * Works out what part a parsed block plays for the reader: a bold opening sentence, a label, a
 * line like a heading, or a holder of sources and search hits. Everything is derived from the
 * block's runs on each call, so nothing needs to be kept up to date. The offsets are positions in
 * the block's own text, which lets prose() in Reply.cpp compare them with the starts and ends of
 * runs.
 */
#include "Markdown/Markdown.h"
#include "Platform/Text.h"

#include <QRegularExpression>

// How far the bold words reach that a text begins with.
static qsizetype boldStart(const StyledText &text)
{
    qsizetype end = 0;
    for (const StyledText::Run &run : text.runs) {
        if (!run.style.isBold)
            break;
        end = run.end();
    }
    return end;
}

qsizetype MarkdownBlock::lead() const
{
    if (id != 0 || !as<Paragraph>() || depth != 0)
        return 0;
    const qsizetype end = boldStart(text);
    const QString sentence = Text::trimmedOfSpaces(text.text.left(end));
    const bool isSentence = sentence.contains(' ') && (sentence.endsWith('.') || sentence.endsWith('!') || sentence.endsWith('?'));
    // The limits apply to the trimmed sentence, but the returned end still counts its outer
    // spaces, so that it falls on the end of a run.
    return isSentence && Text::count(sentence) >= 12 && !Text::isLongerThan(sentence, 120) ? end : 0;
}

qsizetype MarkdownBlock::label() const
{
    if (!as<Paragraph>())
        return 0;
    const qsizetype end = boldStart(text);
    const QString words = Text::trimmedOfSpaces(text.text.left(end));
    // With "Note:" in bold before " read this" the result is 5. Bold words with nothing after them
    // are no label.
    return words.endsWith(':') && !Text::isLongerThan(words, 40) && !text.text.mid(end).trimmed().isEmpty() ? end : 0;
}

bool MarkdownBlock::isTitleLine() const
{
    // Empty words must be ruled out, as all_of is true for a text without runs.
    const QString words = text.text.trimmed();
    return as<Paragraph>() && depth == 0 && !words.isEmpty() && !Text::isLongerThan(words, 120) &&
        std::all_of(text.runs.begin(), text.runs.end(),
            [this](const StyledText::Run &run) { return run.style.isBold || text.text.mid(run.start, run.length).trimmed().isEmpty(); });
}

QList<TextRange> MarkdownBlock::sources() const
{
    static const QRegularExpression site(QRegularExpression::anchoredPattern("(?i)[a-z0-9-]+(\\.[a-z0-9-]+)*\\.[a-z]{2,}"));
    QList<TextRange> sources;
    for (const StyledText::Run &run : text.runs) {
        // The bounds come first, so that both neighbours exist when they are read.
        const bool isInParentheses =
            run.start > 0 && run.end() < text.text.size() && text.text[run.start - 1] == '(' && text.text[run.end()] == ')';
        if (isInParentheses && !run.style.link.isEmpty() && site.match(text.text.mid(run.start, run.length)).hasMatch())
            sources.append({run.start, run.length});
    }
    return sources;
}

std::optional<int> Markdown::topHeading(const QList<MarkdownBlock> &blocks)
{
    std::optional<int> top;
    for (const MarkdownBlock &block : blocks)
        if (const auto *heading = block.as<MarkdownBlock::Heading>())
            top = std::min(top.value_or(heading->level), heading->level);
    return top;
}

bool Markdown::partsWithRule(const QList<MarkdownBlock> &blocks, qsizetype at)
{
    return at >= 0 && at + 1 < blocks.size() && blocks[at].as<MarkdownBlock::Rule>() &&
        (blocks[at + 1].as<MarkdownBlock::Heading>() || blocks[at + 1].isTitleLine());
}

QStringList MarkdownBlock::texts() const
{
    const auto *table = as<MarkdownTable>();
    if (!table)
        return {text.text};
    QStringList texts;
    for (const QList<StyledText> &row : table->rows)
        for (const StyledText &cell : row)
            texts.append(cell.text);
    return texts;
}

int MarkdownBlock::count(const QString &words) const
{
    int count = 0;
    // Tables are searched cell by cell, so no hit reaches across two cells.
    if (!words.isEmpty())
        for (const QString &text : texts())
            count += FoldedText(text).all(words).size();
    return count;
}
