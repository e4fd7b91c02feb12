#include "Markdown/RichDraft.h"

#include <gtest/gtest.h>

static QString spelled(const QString &markdown)
{
    QString all;
    const StyledText text = RichDraft::rich(markdown);
    for (const StyledText::Run &run : text.runs) {
        const TextStyle &style = run.style;
        const QString marks =
            QString(style.isBold ? "b" : "") + (style.isItalic ? "i" : "") + (style.isUnderlined ? "u" : "") + (style.isHeading ? "h" : "");
        const QString words = text.text.mid(run.start, run.length);
        all += marks.isEmpty() ? words : '[' + marks + ' ' + words + ']';
    }
    return all;
}

TEST(RichDraft, ReadsTheMarksOfAMessage)
{
    const QList<std::pair<QString, QString>> cases{
        {"- a\n* b\n\n1. **c**", "• a\n• b\n\n1. [b c]"},
        {"## Title \n####### no\n#tag", "[h Title]\n####### no\n#tag"},
        {"***x*** ****y**** <u>u *v*</u>", "[bi x] ****y**** [u u ][iu v]"},
        {"a*b*c *open **bold**", "a*b*c *open [b bold]"},
        {"2 * 3 * 4 and `code` [a](b)", "2 * 3 * 4 and `code` [a](b)"},
    };
    for (const auto &[markdown, expected] : cases)
        EXPECT_EQ(spelled(markdown), expected);
}

TEST(RichDraft, WritesTheMarksCloseToTheWords)
{
    StyledText text;
    text.append("a ", {.isBold = true});
    text.append("b", {.isItalic = true});
    text.append(" c", {.isBold = true, .isItalic = true});
    text.append(" \n• ");
    text.append("d", {.isUnderlined = true});
    text.append("\n12. ");
    text.append(" e ", {.isHeading = true});
    EXPECT_EQ(RichDraft::markdown(text), "**a** *b **c*** \n- <u>d</u>\n12. ## e");
}
