#include "Providers/ToolCall.h"

#include "Platform/Json.h"

Json ToolDefinition::inputSchemaObject() const
{
    return JsonText::read(inputSchema.toUtf8()).value_or(Json{{"type", "object"}});
}
