#include "Creations/Kinds/Table/Table.h"
#include "Formats/CSV.h"
#include "Platform/Json.h"

#include <gtest/gtest.h>

static QStringList problems(const char *csv, const char *json)
{
    return Table::problems(CSV::rows(csv), *JsonText::read(json), "a.csv", "a.json");
}

static const char *const bill = R"({"columns": [{"name": "Item"}, {"name": "Qty", "type": "number"}, {"name": " Price ", "type": "number"},
    {"name": "Total", "type": "number", "formula": "[Qty] × [ Price ]"}, {"name": "Day", "type": "date"}],
    "totals": [{"label": "All", "function": "sum", "column": "Total", "value": 3.9}]})";

TEST(Tables, AddUp)
{
    EXPECT_EQ(
        problems("Item, Qty,Price,Total,Day\nTea,2,1.5,3.004,2026-13-45\nMilk,1,0.9,0.9,\nNone,,n,,\n", R"({"columns": [{"name": "Item"},
        {"name": "Qty"}, {"name": "Price"}, {"name": "Total", "formula": "[Qty]*[Price]"}, {"name": "Day", "type": "date"}]})"),
        QStringList());
    EXPECT_EQ(problems("Gru\u0308n\n1\n", R"({"columns": [{"name": "Gr\u00fcn"}]})"), QStringList());
    QByteArray halves = "Kilos,Price,Cost\n"; // rounded to cents, as money is
    for (int price = 1; price < 6000; price += 2)
        halves += "0.5," + QByteArray::number(price / 100.0, 'f', 2) + ',' + QByteArray::number((price / 2 + 1) / 100.0, 'f', 2) + '\n';
    EXPECT_EQ(problems(halves, R"({"columns": [{"name": "Kilos"}, {"name": "Price"}, {"name": "Cost", "formula": "[Kilos] * [Price]"}]})"),
        QStringList());
    EXPECT_EQ(problems("Item,Qty,Price,Total,Day\nTea,2,1.5,3.01,1.5.26\nMilk,inf,0x1,5,\nRice,1,234,5\nEgg,1,2,2,\n", bill),
        (QStringList{"a.csv row 2: Total is 3.01, but [Qty] × [ Price ] gives 3.",
            "a.csv row 2: Day is “1.5.26”, but it's a date column: write dates as 2026-11-10.",
            "a.csv row 3: Qty is “inf”, but it's a number column: write plain numbers (1234.5), with no symbols or separators.",
            "a.csv row 3: Price is “0x1”, but it's a number column: write plain numbers (1234.5), with no symbols or separators.",
            "a.csv row 4 has 4 fields; it needs 5. (Put a field in double quotes when it holds a comma.)",
            "a.json: the total “All” is 3.9, but the sum of Total is 10.01."}));
}

TEST(Tables, SayWhatTheyAre)
{
    const std::tuple<const char *, const char *, const char *> cases[] = {
        {"A\n1\n", "{}", "a.json needs “columns”: a list of columns, each with its own “name”."},
        {"A\n1\n", R"({"columns": [{"name": "A"}, {"name": "A "}]})",
            "a.json needs “columns”: a list of columns, each with its own “name”."},
        {"\n", R"({"columns": [{"name": "A"}]})", "a.csv is empty: it needs a header row and the data."},
        {"B,A\n1,1", R"({"columns": [{"name": "A"}, {"name": "B"}]})",
            "a.csv's first row must be the columns a.json names, in order: A, B."},
        {"A", R"({"columns": [{"name": "A"}]})", "a.csv has its header but no rows yet."},
        {"A\n0", R"({"columns": [{"name": "A", "formula": "1 / [A]"}]})",
            "a.csv row 2: A's formula, 1 / [A], can't be worked out: it divides by zero."},
        {"A\n2", R"({"columns": [{"name": "A"}], "totals": [{"column": "A", "function": "count"}]})",
            "a.json: the total “A total” is missing, but the count of A is 1."},
        {"A\nx", R"({"columns": [{"name": "A"}], "totals": [{"column": "A", "function": "max", "value": 1}]})",
            "a.json: the total “A total” needs a “function” (sum, average, min, max or count) of a column with numbers."},
        {"A\nx", R"({"columns": [{"name": "A"}], "totals": [{"column": "B"}]})",
            "a.json: the total “A total” names a column that isn't there."},
    };
    for (const auto &[csv, json, problem] : cases)
        EXPECT_EQ(problems(csv, json), QStringList(problem)) << csv << json;
}
