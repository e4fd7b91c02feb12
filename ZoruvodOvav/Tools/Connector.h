#pragma once

#include "Platform/JsonName.h"
#include "Platform/Names.h"

#include <functional>

struct ConnectorTool {
    QString name;
    QString description;
    QString inputSchema; // handed to the model unchanged
    bool reads = false; // known to change nothing
    bool operator==(const ConnectorTool &) const = default;
};

struct ConnectorResult {
    QString text;
    std::optional<QString> summary; // absent: whoever called counts the lines
    bool failed = false;
    bool outsideContent = false; // others wrote it
};

// A named group of tools that reach one of the user's applications or one MCP server.
struct Connector {
    enum class Kind { BuiltIn, MCP };

    QString name; // lower case, as rules and models say it
    QString title;
    QString description; // when a model should use it
    Kind kind = Kind::BuiltIn;
    QString instructions;
    QList<ConnectorTool> tools;
    // `arguments` is an object. Blocks; throws a `Failure`.
    std::function<ConnectorResult(const QString &tool, const Json &arguments)> call;
};
template <>
inline constexpr auto namesOf<Connector::Kind> = std::array{"built in", "MCP server"};
