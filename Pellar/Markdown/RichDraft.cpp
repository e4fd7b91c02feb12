/*
 * Converts a draft between Markdown and styled text, line by line in both directions.
 * RichDraft::rich turns list marks into bullets, then reads the rest of a line as a heading or
 * through inlineText. RichDraft::markdown splits the text into lines again and has markdownOf
 * write each with its marks. Both rely on RichDraft::prefix to tell where the words of a line
 * begin, and markdownOf places its marks by the rules that inlineText reads them by.
 */
#include "Markdown/RichDraft.h"

#include "Platform/Text.h"

#include <QRegularExpression>
#include <algorithm>

// Each kind is a bit of its own, so that one number can hold several: three asterisks are Bold |
// Italic.
enum Mark { Bold = 1, Italic = 2, Underlined = 4 };

// One line without its list mark. A mark that is never closed is text, and the line is read again with that kind of mark `ignored`.
static StyledText inlineText(const QString &line, int ignored = 0)
{
    StyledText text;
    QString pending;
    int open = 0;
    // Has to run before `open` changes, as the pending words take the styles open at that moment.
    const auto flush = [&] {
        text.append(pending, {.isBold = bool(open & Bold), .isItalic = bool(open & Italic), .isUnderlined = bool(open & Underlined)});
        pending.clear();
    };
    for (qsizetype at = 0, length = 1; at < line.size(); at += length) {
        length = 1;
        int marks = 0;
        bool closes = false;
        const QStringView rest = QStringView(line).mid(at);
        if (rest.startsWith('*')) {
            while (length < rest.size() && rest[length] == '*')
                ++length;
            // Four or more asterisks in a row are plain text.
            marks = length == 1 ? Italic : length == 2 ? Bold : length == 3 ? Bold | Italic : 0;
            closes = (open & marks) == marks;
        } else if (rest.startsWith(u"<u>")) {
            length = 3;
            marks = Underlined;
        } else if (rest.startsWith(u"</u>")) {
            length = 4;
            marks = Underlined;
            closes = true;
        }
        const QChar before = at > 0 ? line[at - 1] : ' ', after = length < rest.size() ? rest[length] : ' ';
        // A mark opens only before a word and closes only after one, so "2*3*4" and "a * b" keep
        // their asterisks.
        const bool canOpen = !closes && !(open & marks) && !after.isSpace() && !before.isLetterOrNumber();
        const bool canClose = closes && (open & marks) == marks && !before.isSpace() && !after.isLetterOrNumber();
        if (marks && !(marks & ignored) && (canOpen || canClose)) {
            flush();
            open ^= marks;
        } else {
            pending.append(rest.left(length));
        }
    }
    // In "**a *b*" bold stays open, so the second reading keeps the two asterisks as text and
    // makes only b italic. Each reading ignores one more kind, so this ends after three repeats at
    // most.
    if (open)
        return inlineText(line, ignored | (open & -open)); // the first kind that is still open
    flush();
    return text;
}

RichDraft::Prefix RichDraft::prefix(const QString &line)
{
    static const QRegularExpression number("^[0-9]{1,3}\\. ");
    if (line.startsWith("• "))
        return {2, Bullets};
    // Without a match the length is 0, which means no list. "12. " gives 4.
    const qsizetype length = number.match(line).capturedLength();
    return {length, length > 0 ? Numbers : NoList};
}

StyledText RichDraft::rich(const QString &markdown)
{
    static const QRegularExpression heading("^#{1,6} ");
    StyledText text;
    bool isFirst = true;
    for (QString line : markdown.split('\n')) {
        if (!isFirst)
            text.append("\n");
        isFirst = false;
        if (line.startsWith("- ") || line.startsWith("* "))
            line.replace(0, 2, "• ");
        const qsizetype marked = prefix(line).length;
        text.append(line.left(marked));
        const QString rest = line.mid(marked);
        if (const qsizetype marks = heading.match(rest).capturedLength()) {
            // The level isn't kept: markdownOf writes every heading with two marks. Marks within a
            // heading stay as text.
            text.append(Text::trimmedOfSpaces(rest.mid(marks)), {.isHeading = true});
            continue;
        }
        const StyledText words = inlineText(rest);
        for (const StyledText::Run &run : words.runs)
            text.append(words.text.mid(run.start, run.length), run.style);
    }
    return text;
}

static QList<StyledText> lines(const StyledText &text)
{
    // Starts with one empty line, so even an empty text yields a line. A run across a break is
    // split, with its style on both parts.
    QList<StyledText> lines{{}};
    for (const StyledText::Run &run : text.runs) {
        const QStringList pieces = text.text.mid(run.start, run.length).split('\n');
        for (qsizetype at = 0; at < pieces.size(); ++at) {
            if (at > 0)
                lines.append(StyledText());
            lines.last().append(pieces[at], run.style);
        }
    }
    return lines;
}

// The marks stand close to the words: white space at the end of a stretch comes after its marks.
static QString markdownOf(const StyledText &line)
{
    static constexpr struct {
        bool TextStyle::*isOn;
        const char *opening, *closing;
    } marks[] = {{&TextStyle::isBold, "**", "**"}, {&TextStyle::isItalic, "*", "*"}, {&TextStyle::isUnderlined, "<u>", "</u>"}};

    const RichDraft::Prefix prefix = RichDraft::prefix(line.text);
    QString written = prefix.list == RichDraft::Bullets ? "- " : line.text.left(prefix.length);
    QString space;
    QList<int> open;
    const auto close = [&](qsizetype staying) {
        while (open.size() > staying)
            written += marks[open.takeLast()].closing;
    };
    for (const StyledText::Run &run : line.runs) {
        if (run.end() <= prefix.length)
            continue;
        const qsizetype start = std::max(run.start, prefix.length);
        const QString all = line.text.mid(start, run.end() - start), words = Text::trimmedOfSpaces(all);
        // The rest of the line becomes the heading, whatever styles later runs have.
        if (run.style.isHeading && start == prefix.length)
            return written + "## " + Text::trimmedOfSpaces(line.text.mid(start));
        // White space waits unmarked for the next words, so a bold "a", a plain space and a bold
        // "b" become "**a b**".
        if (words.isEmpty()) {
            space += all;
            continue;
        }
        const qsizetype before = all.indexOf(words);
        // Marks must nest, so the first one that this run lacks is closed along with all opened
        // after it. The loop below opens those again that the run still has.
        close(std::ranges::find_if(open, [&](int mark) { return !(run.style.*marks[mark].isOn); }) - open.begin());
        written += space + all.left(before);
        for (int mark = 0; mark < 3; ++mark)
            if (run.style.*marks[mark].isOn && !open.contains(mark)) {
                written += marks[mark].opening;
                open.append(mark);
            }
        written += words;
        // Held back until the marks are closed: a bold "a " before "b" gives "**a** b".
        space = all.mid(before + words.size());
    }
    close(0);
    return written + space;
}

QString RichDraft::markdown(const StyledText &text)
{
    QStringList written;
    for (const StyledText &line : lines(text))
        written.append(markdownOf(line));
    return written.join('\n');
}
