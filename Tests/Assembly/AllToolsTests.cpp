#include "Assembly/AllTools.h"
#include "Platform/Json.h"

#include <QSet>
#include <gtest/gtest.h>

// What vendors take for a JSON Schema. A strict one names every member of an object as required, and allows no others.
static void check(const Json &schema, bool isStrict, const std::string &where)
{
    static const QSet<QString> types{"object", "array", "string", "integer", "number", "boolean", "null"};
    const Json type = schema.value("type", Json());
    for (const Json &each : type.is_array() ? type : Json::array({type}))
        EXPECT_TRUE(each.is_string() && types.contains(each.get<QString>())) << where;
    if (schema.contains("items"))
        check(schema["items"], isStrict, where + "[]");
    if (!schema.contains("properties"))
        return;
    EXPECT_TRUE(!isStrict || schema.value("additionalProperties", Json()) == Json(false)) << where;
    QStringList members;
    for (const auto &[name, member] : schema["properties"].items()) {
        check(member, isStrict, where + '.' + name);
        members.append(QString::fromStdString(name));
    }
    const QStringList required = JsonObject::texts(schema, "required").value_or(QStringList());
    for (const QString &name : required)
        EXPECT_TRUE(members.contains(name)) << where;
    EXPECT_TRUE(!isStrict || required == members) << where;
}

TEST(AllTools, AreDescribedWithSoundSchemas)
{
    QSet<QString> names;
    for (const auto &tool : allTools()) {
        const ToolDefinition &definition = tool->definition();
        const std::optional<Json> schema = JsonText::read(definition.inputSchema.toUtf8());
        ASSERT_TRUE(schema && schema->is_object()) << qPrintable(definition.name);
        check(*schema, definition.strict, definition.name.toStdString());
        EXPECT_FALSE(names.contains(definition.name)) << qPrintable(definition.name);
        names.insert(definition.name);
    }
}
