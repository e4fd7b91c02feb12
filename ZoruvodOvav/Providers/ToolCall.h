#pragma once

#include "Formats/Attachment.h"
#include "Platform/JsonName.h"

#include <QList>

// What a model is told about a tool.
struct ToolDefinition {
    QString name; // lower-case words joined by "_"
    QString description; // addressed to the model
    QString inputSchema; // a JSON Schema of the input object, as text
    bool strict = true; // asks the vendor to hold the model to the schema

    // What vendors are sent; any object when the text doesn't read as JSON.
    Json inputSchemaObject() const;
    bool operator==(const ToolDefinition &) const = default;
};

// A call that a model's reply asks for.
struct ToolCall {
    QString id; // the vendor's, echoed with the result
    QString name;
    QString input; // JSON text; "{}" when the model sent none
    bool operator==(const ToolCall &) const = default;
};

// The answer to one call.
struct ToolResult {
    QString id;
    QString output;
    QList<Attachment> pictures{};
    bool operator==(const ToolResult &) const = default;
};
