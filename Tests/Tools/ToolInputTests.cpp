#include "Platform/Failure.h"
#include "Platform/Json.h"
#include "Tools/ToolInput.h"

#include <gtest/gtest.h>

TEST(ToolInput, TakesWhatModelsWrite)
{
    const ToolInput input(R"({"name": " A b\n", "number": 5, "names": ["a", "\tb\n", " "], "mixed": ["a", 1]})");
    EXPECT_EQ(input.text("name"), "A b");
    EXPECT_EQ(input.text("number"), "");
    EXPECT_EQ(input.texts("names"), (QStringList{"a", "b"}));
    EXPECT_EQ(input.texts("mixed"), QStringList());
    EXPECT_EQ(input.written({"number", "name", "none"}), QStringList{" A b\n"});

    EXPECT_TRUE(ToolInput("[1]").checked().fields().empty());
    const ToolInput broken(R"({"name": "A)");
    EXPECT_EQ(broken.asWritten(), R"({"name": "A)");
    EXPECT_TRUE(broken.fields().empty());
    EXPECT_THROW(broken.checked(), Failure);
}
