#include "Formats/Checklist.h"

#include <gtest/gtest.h>

TEST(Checklist, ReadsSectionsItemsOwnersAndNotes)
{
    const Checklist list = Checklist::read(
        "\r\n# Launch \r\n- [ ] Early\r\n## Site\r\n\r\n- [x] Draw it (@ada-2)  \r\n  in blue\r\n\t- [ ] later\r\n- [X] Say (why)\r\n");
    EXPECT_EQ(list.problems, QStringList());
    EXPECT_EQ(list.title, "Launch");
    EXPECT_EQ(list.doneCount(), 2);
    const QList<Checklist::Section> sections{
        {"", {{"Early", false, "", {}}}},
        {"Site", {{"Draw it", true, "@ada-2", {"in blue", "- [ ] later"}}, {"Say (why)", true, "", {}}}},
    };
    EXPECT_EQ(list.sections, sections);
}

TEST(Checklist, SaysWhatIsWrong)
{
    EXPECT_EQ(Checklist::read("").problems,
        (QStringList{"It needs a title on the first line: # Title.", "It needs at least one item: - [ ] Something to do."}));
    EXPECT_EQ(Checklist::read("# A\n# B\n## C\n  early note\n- [y] " + QString(40, 'z') + "\n- [ ] x").problems,
        (QStringList{"Line 2: only one title (# …), on the first line.",
            "Line 4: “early note” isn't a title (# …), a section (## …), an item (- [ ] …) or an indented note.",
            "Line 5: “- [y] " + QString(34, 'z') + "” isn't a title (# …), a section (## …), an item (- [ ] …) or an indented note."}));
}
