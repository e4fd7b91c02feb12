#include "Chat/RichDraft.h"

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
