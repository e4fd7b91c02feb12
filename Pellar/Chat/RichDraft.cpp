#include "Chat/RichDraft.h"

#include "Platform/Text.h"

#include <QRegularExpression>

enum Mark { Bold = 1, Italic = 2, Underlined = 4 };

// One line without its list mark. A mark that is never closed is text.
static StyledText inlineText(const QString &line, int ignored = 0)
{
    StyledText text;
    QString pending;
    int open = 0;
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
        const bool canOpen = !closes && !(open & marks) && !after.isSpace() && !before.isLetterOrNumber();
        const bool canClose = closes && (open & marks) == marks && !before.isSpace() && !after.isLetterOrNumber();
        if (marks && !(marks & ignored) && (canOpen || canClose)) {
            flush();
            open ^= marks;
        } else {
            pending.append(rest.left(length));
        }
    }
    if (open)
        return inlineText(line, ignored | (open & -open));
    flush();
    return text;
}

qsizetype RichDraft::marker(const QString &line)
{
    static const QRegularExpression form("^(?:• |[0-9]{1,3}\\. )");
    return form.match(line).capturedLength();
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
        const qsizetype marked = marker(line);
        text.append(line.left(marked));
        const QString rest = line.mid(marked);
        if (const qsizetype marks = heading.match(rest).capturedLength()) {
            text.append(Text::trimmedOfSpaces(rest.mid(marks)), {.isHeading = true});
            continue;
        }
        const StyledText words = inlineText(rest);
        for (const StyledText::Run &run : words.runs)
            text.append(words.text.mid(run.start, run.length), run.style);
    }
    return text;
}
