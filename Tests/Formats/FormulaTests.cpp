#include "Formats/Formula.h"

#include <gtest/gtest.h>

static std::optional<double> numberOf(const QString &name)
{
    return name == "total" ? std::optional(10.0) : std::nullopt;
}

TEST(Formula, WorksOutItsValue)
{
    const std::pair<QString, double> cases[] = {{"2+3*4", 14}, {"(2+3)*4", 20}, {"8/4/2", 1}, {"2*-3", -6}, {"-(-2)", 2}, {"2--3", 5},
        {"6 × 2\n÷ 4", 3}, {"[ total ]*.5", 5}, {"3*0", 0}, {"1. - 1", 0}};
    for (const auto &[formula, value] : cases)
        EXPECT_EQ(Formula::value(formula, numberOf), value) << qPrintable(formula);
    EXPECT_EQ(Formula::names("[ total ] + [a b]*[total] - []"), (QStringList{"total", "a b", "total"}));
}

TEST(Formula, SaysWhatIsWrong)
{
    const std::pair<QString, QString> cases[] = {
        {"3/0", "it divides by zero"},
        {"", "a number or a [name] is expected at the end"},
        {"+1", "a number or a [name] is expected at “+1”"},
        {"2 * 1.2.3 ", "a number or a [name] is expected at “1.2.3 ”"},
        {"٣", "a number or a [name] is expected at “٣”"},
        {"1 2", "“1 2” can't be read past “2”"},
        {"1e3", "“1e3” can't be read past “e3”"},
        {"(1", "a “(” is never closed"},
        {"[a", "a “[” is never closed"},
        {"[a ]", "there's no number for [a]"},
        {QString(1'000'000, '('), "it has too many “(” inside each other"},
    };
    for (const auto &[formula, problem] : cases) {
        try {
            ADD_FAILURE() << qPrintable(formula) << Formula::value(formula, numberOf);
        } catch (const Formula::Problem &found) {
            EXPECT_EQ(found.message(), problem);
        }
    }
}
