#pragma once

#include "Connectors/MCP/MCPServer.h"

// A started server as its user sees it.
struct MCPServerReport {
    QString name{};
    QString description{};
    QString location{};
    bool isRemote = false;
    MCPServerStatus status{};
    QList<ConnectorTool> tools{};
    QStringList workspaces{};
    std::optional<QString> creation{};
    QStringList variables{};
    QStringList missing{}; // those that hold nothing yet

    bool isConnected() const { return std::holds_alternative<MCPServerStatus::Connected>(status.value); }
    std::optional<QString> problem() const
    {
        const auto *failed = std::get_if<MCPServerStatus::Failed>(&status.value);
        return failed ? std::optional(failed->message) : std::nullopt;
    }
};
