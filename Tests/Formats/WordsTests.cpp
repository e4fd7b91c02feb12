#include "Formats/Words.h"

#include <gtest/gtest.h>

static QStringList stems(const QString &question)
{
    QStringList stems;
    for (const Words::Term &term : Words::asked(question))
        stems.append(term.stem);
    return stems;
}

TEST(Words, FindsWhatAQuestionIsAbout)
{
    EXPECT_EQ(stems("Which houses don't we have? The house's price in 2024 … ✓"), (QStringList{"hous", "price", "2024"}));
    EXPECT_EQ(stems("What is this?"), (QStringList{"what", "is", "this"}));
    EXPECT_EQ(stems("Was kosten die neuen Häuser an der Straße?"), (QStringList{"kost", "neu", "haus", "strass"}));
    EXPECT_EQ(stems("Où est le prix de l’eau dans la ville ?"), (QStringList{"est", "prix", "eau", "vill"}));
    EXPECT_EQ(stems(" - "), QStringList());
}

TEST(Words, CountsEveryForm)
{
    const QHash<Words::Term, int> counts{{{"run", "run"}, 2}, {{"running", "run"}, 1}, {{"the", "the"}, 1}};
    EXPECT_EQ(Words::counts("Run, running; the RUN!"), counts);
}

TEST(Words, KnowsRelatedWords)
{
    const QStringList related = Words::related("bicycl", "bicycles");
    EXPECT_TRUE(related.contains("bike")) << qPrintable(related.join(' '));
    EXPECT_EQ(Words::related("qwertz", "qwertz"), QStringList());
}
