#pragma once

#include "Connectors/MCP/MCPServerReport.h"
#include "Permissions/ApprovalRequest.h"
#include "Records/Keys.h"
#include "Records/Workspace.h"

// The MCP servers of the current workspace: the user lists them in its file "extensions/mcp.json", and creations install some there. A
// server is a stranger's program. It starts when an agent needs it and the user allows that, and ends with its workspace, with this
// program, or when its entry has changed. Whatever waits ends with `Cancelled` when the work is stopped.
namespace MCP {

using Server = std::shared_ptr<MCPServer>;

QString file();
QString programs(); // where installed ones lie, each in a folder of its name

MCPCatalog load(const QString &file = MCP::file());
// The usable entry of that name. Fails with what is wrong with it, or with the file.
MCPServerSettings entry(const QString &name, const QString &file = MCP::file());
std::optional<QString> fault(const QString &name); // only that sentence; nothing for one that isn't listed

// For agents: those that run with their tools, and the others without `call`.
QList<Connector> connectors();

// What the user is asked before an agent has a server started. Nothing while it runs, and when its entry can't be used.
std::optional<PermissionRequest> startRequest(const QString &name);
// The one that runs, started first when exactly that was allowed. Fails when it can't be, also with what the server said.
Server running(const QString &name, const std::optional<PermissionRequest> &allowed);

// Those that were started, also when they failed.
void start(const MCPCatalog &catalog); // in place of all that run
void restart(); // the whole list, and no other workspace's servers
Server restart(const QString &name, const QString &file = MCP::file());
void stop(); // of all workspaces
void stopNow(); // returns at once
QList<Server> servers();
Server server(const QString &name); // null when there is none
bool isRunning(const QString &name);
void letGo(const QString &name); // stops it and forgets it
QStringList problems(); // of the list that was started
QList<MCPServerReport> reports();
std::optional<MCPServerReport> report(const QString &name);

// Changes of the list. A server that runs is started anew with them; `set` and `keep` give null for one that doesn't.
struct Installation {
    QString name{};
    QString command{};
    QStringList arguments{};
    QString description{};
    QStringList variables{}; // names; what they hold stays
    std::optional<QString> creation{}; // only the same one may replace it
    QStringList workspaces{};
};
Server install(const Installation &installation, const QString &file = MCP::file()); // starts it
Server set(const QString &variable, const QString &value, const QString &name, const QString &file = MCP::file());
Server keep(const QString &secret, const QString &variable, const QString &name, const QString &file = MCP::file()); // in the keyring
void remove(const QString &name, const QString &file = MCP::file()); // with its program and its secrets

// Where the secrets of a workspace's servers are kept. Without it there are none.
void useSecrets(const std::function<Keys(const Workspace &)> &secrets);
// The values, with secrets in place of what names them. A server finds only its own.
QMap<QString, QString> resolved(const QMap<QString, QString> &values, const QString &name);
void forgetSecrets(const Workspace &workspace, const QString &name = {}); // of all its servers when no name is given

}
