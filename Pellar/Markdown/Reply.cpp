/*
 * Turns a Markdown text into the rows that a view draws. Reply::redraw has the text read, works
 * out the look that all blocks share, and passes each block through drawn(), which leaves prose
 * and tables to helpers. While the text just grows, the rows before the last unchanged block stay;
 * a changed look or a search draws everything anew. A running number of hits is handed from block
 * to block and from cell to cell, so that the active hit can be told by its place in the whole
 * reply.
 */
#include "Markdown/Reply.h"

#include <QFontMetricsF>
#include <QGuiApplication>
#include <QRegularExpression>
#include <cmath>

// Headings look alike in all replies: the most prominent of a reply is the first of these, whatever its level.
struct HeadingLook {
    int size;
    int weight;
    int above;
};
QString ReplyTable::words() const
{
    QStringList lines;
    for (const QList<DrawnText> &row : rows) {
        QStringList cells;
        for (const DrawnText &cell : row)
            cells.append(cell.text);
        lines.append(cells.join(", "));
    }
    return lines.join('\n');
}

static const HeadingLook &look(int level, std::optional<int> top)
{
    static constexpr HeadingLook looks[]{{23, QFont::Bold, 36}, {19, QFont::DemiBold, 28}, {17, QFont::DemiBold, 24}};
    // With a top level of 2, level 2 gets the first look, level 3 the second, and level 5 is
    // clamped from 3 to the last. Without a top the difference is 0.
    return looks[std::clamp(level - top.value_or(level), 0, 2)];
}

static int roomAbove(const MarkdownBlock &block, const MarkdownBlock *before, std::optional<int> top)
{
    const auto *heading = block.as<MarkdownBlock::Heading>();
    // The order of these tests decides where several apply: a title line right after the lead gets
    // 18, not 24, and anything but a heading gets 10 below a heading.
    if (!before)
        return 0;
    if (heading)
        return before->as<MarkdownBlock::Heading>() ? 12 : look(heading->level, top).above;
    if (before->as<MarkdownBlock::Heading>())
        return 10;
    if (before->lead() > 0)
        return 18;
    if (block.isTitleLine())
        return 24;
    if (before->isTitleLine())
        return 6;
    return block.as<MarkdownBlock::ListItem>() && before->as<MarkdownBlock::ListItem>() ? 9 : 12;
}

// The words of a paragraph or an item. Its lead stands on a line of its own, its label is quiet, and sources are small plates
// without their parentheses.
static DrawnText prose(const MarkdownBlock &block, int size, const Theme &theme)
{
    // At most one of the two is above 0. Both look at the same bold words, and a lead ends with a
    // full stop, an exclamation or a question mark, a label with a colon.
    const qsizetype lead = block.lead(), label = block.label();
    const QList<TextRange> sources = block.sources();
    const auto isSource = [&](qsizetype start) {
        return std::any_of(sources.begin(), sources.end(), [start](const TextRange &source) { return source.start == start; });
    };

    QTextCharFormat leading, quiet, plate;
    leading.setProperty(QTextFormat::FontPixelSize, size + 1);
    leading.setFontWeight(QFont::DemiBold);
    leading.setForeground(theme.ink.colour());
    quiet.setProperty(QTextFormat::FontPixelSize, size - 2);
    quiet.setFontWeight(QFont::Medium);
    quiet.setForeground(theme.secondary());
    QColor tint = theme.accent;
    tint.setAlphaF(0.14);
    plate.setProperty(QTextFormat::FontPixelSize, size - 3);
    plate.setBackground(tint);

    DrawnText drawn;
    bool isAfterSource = false;
    for (const StyledText::Run &run : block.text.runs) {
        QString words = block.text.text.mid(run.start, run.length);
        QTextCharFormat format = DrawnText::format(run.style, size, theme);
        if (run.style.isBold && run.style.link.isEmpty())
            format.setForeground(theme.ink.colour());
        // Here the flag still speaks of the run before: if that was a source, this one begins with
        // the closing parenthesis. Only then is the flag set for the run at hand. From "see (",
        // "example.org" and ") now" come "see ", the plate and " now".
        if (isAfterSource)
            words.remove(0, 1);
        isAfterSource = isSource(run.start);
        if (isSource(run.end()))
            words.chop(1);
        if (isAfterSource) {
            format.merge(plate);
            format.setFontWeight(QFont::Medium);
            // The narrow spaces carry the plate's background, which gives the words a margin on
            // both sides.
            drawn.append("\u202f", plate);
            drawn.append(words, format);
            drawn.append("\u202f", plate);
            continue;
        }
        // The space between the lead and the next run becomes the line break that gives the lead
        // its own line. It is replaced, not removed, so the text keeps its length.
        if (run.start == lead && lead > 0 && words.startsWith(' '))
            words[0] = '\n';
        if (run.end() <= lead || run.end() <= label) {
            QTextCharFormat special = run.end() <= lead ? leading : quiet;
            // The special format replaces the run's own one entirely, so a link has to be set
            // again or it would be lost.
            if (!run.style.link.isEmpty()) {
                special.setAnchor(true);
                special.setAnchorHref(run.style.link);
                special.setForeground(theme.accentInk());
            }
            format = special;
        }
        drawn.append(words, format);
    }
    return drawn;
}

static QColor titleColour(const Theme &theme)
{
    return theme.isLight ? theme.accentInk() : theme.ink.colour();
}

static ReplyTable table(const MarkdownTable &table, const Theme &theme, const Finding &finding, int first)
{
    QFont font = QGuiApplication::font();
    font.setPixelSize(14);
    font.setWeight(QFont::DemiBold);
    // Every cell is measured in the header's weight.
    const QFontMetricsF letters(font);

    QTextCharFormat head;
    head.setFontWeight(QFont::DemiBold);
    head.setForeground(titleColour(theme));

    ReplyTable drawn{.columns = table.columns, .natural = QList<double>(table.columns.size(), 12)};
    for (const QList<StyledText> &row : table.rows) {
        drawn.rows.append(QList<DrawnText>());
        for (qsizetype column = 0; column < row.size(); ++column) {
            DrawnText cell(row[column], 14, theme);
            const double width = std::ceil(letters.size(0, cell.text).width()) + 2;
            // Keeps the widest cell so far, up to 420: after 100, a width of 80 leaves 100, and
            // one of 500 gives 420. Since no value passes 420, the bounds of the clamp stay in
            // order.
            drawn.natural[column] = std::clamp(width, drawn.natural[column], 420.0);
            // The header is told by its address, so the loop must go over references to the rows,
            // not copies.
            if (&row == &table.rows.first())
                cell.formats.prepend({0, int(cell.text.size()), head});
            drawn.rows.last().append(finding.marked(cell, first));
            // The next cell's hits are numbered on from here. Cells must be visited in the order
            // of MarkdownBlock::texts().
            first += FoldedText(cell.text).all(finding.words).size();
        }
    }
    return drawn;
}

static ReplyBlock drawn(const MarkdownBlock &block, std::optional<int> top, const Theme &theme, const Finding &finding, int first)
{
    ReplyBlock shown{.id = block.id,
        .indent = std::max(0, (block.depth - 1) * 20),
        .size = 15,
        .weight = QFont::Normal,
        .color = theme.ink.colour(theme.isLight ? 0.86 : 1)};
    // An item at depth 1 has indent 0 and one at depth 2 has 20; other blocks there get 34 and 54.
    if (block.depth > 0 && !block.as<MarkdownBlock::ListItem>())
        shown.indent += 34; // in line with the words of the item

    const bool isParagraph = block.as<MarkdownBlock::Paragraph>();
    bool isProse = false;
    if (const auto *heading = block.as<MarkdownBlock::Heading>()) {
        shown.size = look(heading->level, top).size;
        shown.weight = look(heading->level, top).weight;
        shown.color = titleColour(theme);
    } else if (isParagraph && block.lead() == 0 && block.isTitleLine()) {
        // An opening sentence that is all bold could be a title line too, but the test for a lead
        // keeps it as prose. Without real headings, title lines are drawn larger.
        shown.size = top ? 17 : 19;
        shown.weight = QFont::DemiBold;
        shown.color = titleColour(theme);
    } else if (isParagraph) {
        shown.kind = block.lead() > 0 ? ReplyPart::Lead : ReplyPart::Words;
        isProse = true;
    } else if (const auto *item = block.as<MarkdownBlock::ListItem>()) {
        shown.kind = ReplyPart::Item;
        shown.mark = item->marker;
        isProse = true;
    } else if (block.as<MarkdownBlock::Quote>()) {
        shown.kind = ReplyPart::Quote;
        shown.color = theme.secondary();
    } else if (block.as<MarkdownBlock::Rule>()) {
        shown.kind = ReplyPart::Rule;
    } else if (const auto *code = block.as<MarkdownBlock::Code>()) {
        shown.kind = ReplyPart::Code;
        shown.mark = code->language;
    } else if (const auto *picture = block.as<MarkdownBlock::Picture>()) {
        shown.kind = ReplyPart::Picture;
        shown.mark = picture->source;
        shown.color = theme.secondary();
    } else if (const auto *cells = block.as<MarkdownTable>()) {
        shown.kind = ReplyPart::Table;
        shown.table = table(*cells, theme, finding, first);
    }
    shown.text = finding.marked(isProse ? prose(block, shown.size, theme) : DrawnText(block.text, shown.size, theme), first);
    return shown;
}

// As web sites that show Markdown name a heading in links; the second of the same words is "words-1".
static QString partName(const QString &heading, const QHash<QString, int> &taken)
{
    static const QRegularExpression unnamed("[^\\p{L}\\p{M}\\p{N}_ -]");
    // "What's new?" becomes "whats-new", and the next heading of the same words "whats-new-1".
    // Reply::rowOf looks names up in lower case, so they must be stored that way.
    const QString name = QString(heading).toLower().remove(unnamed).replace(' ', '-');
    QString part = name;
    for (int number = 1; taken.contains(part); ++number)
        part = name + '-' + QString::number(number);
    return part;
}

void Reply::componentComplete()
{
    isComplete_ = true;
    redraw();
}

static QString wordsOf(const QVariant &text)
{
    // A value type with a meta-object is read through its `text` property, in place; a plain
    // string has no meta-object and is converted.
    const QMetaObject *type = text.metaType().metaObject();
    return type ? type->property(type->indexOfProperty("text")).readOnGadget(text.constData()).toString() : text.toString();
}

void Reply::redraw()
{
    if (!isComplete_)
        return;
    // This must come before unchanged() is asked, which speaks of the latest reading.
    const QList<MarkdownBlock> &blocks = markdown_.read(wordsOf(text()), keepsBreaks() ? Markdown::Breaks::Kept : Markdown::Breaks::Spaces);
    const Look look{Markdown::topHeading(blocks), theme(), {finding(), active() < 0 ? std::nullopt : std::optional(active())}};
    // The top heading is part of the look, so a more prominent one that arrives later restyles all
    // rows. A search starts from the first block too, because hits are counted from there.
    const bool goesOn = look.found.words.isEmpty() && look == look_;
    look_ = look;
    // How the last unchanged block is drawn may depend on what follows it.
    const qsizetype begin = goesOn ? std::max<qsizetype>(markdown_.unchanged() - 1, 0) : 0;
    // Rows and blocks can differ in number, since some rules are left out. If block 1 is such a
    // rule, block 2 stands in row 1, so the row is searched by id.
    const qsizetype from = std::ranges::lower_bound(blocks_.rows(), begin, {}, &ReplyBlock::id) - blocks_.rows().begin();
    QList<ReplyBlock> shown;
    int first = 0;
    // Names of rows about to be drawn again must go first, or partName would find them taken and
    // add a number.
    headings_.removeIf([from](const auto &heading) { return heading.value() >= from; });
    for (qsizetype at = begin; at < blocks.size(); ++at) {
        if (Markdown::partsWithRule(blocks, at))
            continue;
        if (blocks[at].as<MarkdownBlock::Heading>())
            headings_[partName(blocks[at].text.text, headings_)] = int(from + shown.size());
        shown.append(drawn(blocks[at], look.top, theme(), look.found, first));
        // The block before is taken from the text, even if it is a rule that was left out. A
        // heading after such a rule thus gets its full room.
        shown.last().above = roomAbove(blocks[at], at > 0 ? &blocks[at - 1] : nullptr, look.top);
        first += blocks[at].count(look.found.words);
    }
    blocks_.show(shown, from);
}
