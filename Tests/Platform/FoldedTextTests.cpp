#include "Platform/FoldedText.h"

#include <gtest/gtest.h>

static QStringList found(const QString &words, const QString &text)
{
    QStringList found;
    for (const TextRange &range : FoldedText(text).all(words))
        found.append(text.mid(range.start, range.length));
    return found;
}

TEST(FoldedText, FindsWordsWhateverTheirCaseAndAccents)
{
    EXPECT_EQ(found("resume", "My Résumé, my RESUME"), (QStringList{"Résumé", "RESUME"}));
    EXPECT_EQ(found("Cafés", "cafe\u0301s 🎉 CAFES"), (QStringList{"cafe\u0301s", "CAFES"}));
    EXPECT_EQ(found("cafe", "cafe\u0301"), QStringList{"cafe\u0301"});
    EXPECT_EQ(found("ışıl", "Işıl, IŞIL"), (QStringList{"Işıl", "IŞIL"}));
    EXPECT_EQ(found("aa", "aaaa"), (QStringList{"aa", "aa"}));
    EXPECT_EQ(found("", "aaaa"), QStringList());
    EXPECT_EQ(found("가", "각"), QStringList());
}
