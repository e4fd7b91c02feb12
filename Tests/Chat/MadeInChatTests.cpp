#include "Chat/Panels/MadeInChat.h"

#include <gtest/gtest.h>

TEST(MadeInChat, SetsFilesSideBySideBetweenCreations)
{
    const auto file = [](const QString &path) { return MadeListing{.id = path, .made = {.file = {.path = path}}}; };
    const MadeListing creation{.id = "creation", .creation = Artifact{.id = "creation"}};
    QStringList rows;
    for (const MadeRow &row : MadeRow::of({file("a"), file("b"), file("c"), creation, creation, file("d"), file("e")})) {
        QStringList names;
        for (const MadeByStep &made : row.files)
            names.append(made.file.path);
        rows.append(row.listing.creation ? "creation" : names.join(' '));
    }
    EXPECT_EQ(rows, (QStringList{"a b", "c", "creation", "creation", "d e"}));
}
