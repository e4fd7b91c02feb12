/*
 * Holds the started servers of each workspace in one table and moves them through it: settings
 * read from the list become server objects, which connect, serve agents and end once their entry
 * no longer matches. The mutex covers lookups and swaps of the table, while connecting, stopping
 * and ending are called without it. Starting a single server goes through the gate of its name,
 * where the settings are read again, so a caller who waited acts on what holds then. A watching
 * thread and `connectors` both compare the table with the file.
 */
#include "Connectors/MCP/MCP.h"

#include "Connectors/MCP/JSONRPCProcess.h"
#include "Platform/Files.h"
#include "Platform/Gate.h"
#include "Platform/Task.h"
#include "Platform/Wording.h"

#include <map>

using namespace std::chrono_literals;
using Server = MCP::Server;

namespace {

// One workspace's part of the table. `problems` is as the last `start` found it: later changes of
// the file end servers but leave these sentences alone.
struct Started {
    QList<Server> servers;
    QStringList problems;
};

}

static std::mutex mutex; // guards what follows
static auto &started = *new QHash<QString, Started>; // by the workspace's folder; never destroyed, since a thread watches it to the end

// The key into the table. It follows the current workspace, so the watching thread has to enter
// each folder with `Workspaces::within` before it calls anything here.
static QString place()
{
    return Workspaces::current().folder;
}

// Two chats that want a server get one. Never let go: somebody may wait there while the program ends.
static StoppableGate &gateOf(const QString &name)
{
    // A std::map leaves its elements where they are when others are added, so the reference stays
    // good after the lock is released.
    static auto &gates = *new std::map<QString, StoppableGate>;
    const std::lock_guard lock(mutex);
    return gates[place() + '/' + name];
}

QList<Server> MCP::servers()
{
    const std::lock_guard lock(mutex);
    // A copy, so callers can walk through it without the lock while the table changes, and its
    // shared pointers keep the servers alive meanwhile. `value` adds no entry for a folder that
    // has none.
    return started.value(place()).servers;
}

QStringList MCP::problems()
{
    const std::lock_guard lock(mutex);
    return started.value(place()).problems;
}

Server MCP::server(const QString &name)
{
    const QList<Server> all = servers();
    // The comparison is exact and settings hold names in lower case, so a name typed by a person
    // has to be lowered first.
    const auto found = std::ranges::find_if(all, [&](const Server &server) { return server->settings().name == name; });
    return found == all.end() ? nullptr : *found;
}

bool MCP::isRunning(const QString &name)
{
    const Server server = MCP::server(name);
    return server && server->isRunning();
}

static void put(const Server &server)
{
    const std::lock_guard lock(mutex);
    // Creates the workspace's entry when there is none, and with it the folder becomes one that
    // the watching thread looks at.
    QList<Server> &servers = started[place()].servers;
    const auto old = std::ranges::find_if(servers, [&](const Server &each) { return each->settings().name == server->settings().name; });
    if (old == servers.end())
        servers.append(server);
    else
        *old = server;
}

static void forget(const std::function<bool(const Server &)> &isMeant)
{
    // `isMeant` runs under the mutex, which can't be locked twice by one thread: it must not call
    // `servers` or anything else that locks it.
    const std::lock_guard lock(mutex);
    if (const auto here = started.find(place()); here != started.end())
        here->servers.removeIf(isMeant);
}

void MCP::letGo(const QString &name)
{
    if (const Server server = MCP::server(name))
        server->stop();
    forget([&](const Server &server) { return server->settings().name == name; });
}

// Those whose entry has changed or gone end now. A damaged file tells nothing of them: somebody may be writing it.
static void followList(const MCPCatalog &catalog)
{
    if (!catalog.damage.isEmpty())
        return;
    // Looks for equal settings, not only for the name. An entry that has become unusable isn't
    // among `catalog.servers`, so its server ends too. A missing file reads as an empty list
    // without damage, and ends them all.
    const auto isOld = [&](const Server &server) { return !catalog.servers.contains(server->settings()); };
    for (const Server &server : MCP::servers())
        if (isOld(server))
            server->end();
    forget(isOld);
}

// Whoever takes a server out of the file sees it end, also when no agent asks for it.
static void watchLists()
{
    static std::once_flag begun;
    std::call_once(begun, [] {
        std::thread([] {
            QHash<QString, std::optional<Files::Stamp>> seen;
            for (;; sleepFor(2s)) {
                // Only the folders are taken under the lock, since `followList` locks the same
                // mutex again.
                const QStringList folders = [] {
                    const std::lock_guard lock(mutex);
                    return started.keys();
                }();
                for (const QString &folder : folders)
                    Workspaces::within({.folder = folder}, [&] {
                        // The stamp is taken before the file is read: a write in between gives
                        // another stamp two seconds later, and the list is read once more. In the
                        // first round `seen` holds nothing, so a file that exists is followed at
                        // once.
                        const std::optional<Files::Stamp> now = Files::stamp(MCP::file());
                        if (std::exchange(seen[folder], now) != now)
                            followList(MCP::load());
                    });
            }
        }).detach();
    });
}

// Behind the server's gate.
static Server launch(const MCPServerSettings &settings)
{
    // The old one stops before its successor connects, so the two don't run side by side. Until
    // `put`, the table still shows the stopped one.
    if (const Server old = MCP::server(settings.name))
        old->stop();
    const Server server = std::make_shared<MCPServer>(settings);
    server->connect();
    put(server);
    watchLists();
    return server;
}

Server MCP::restart(const QString &name, const QString &file)
{
    const QString wanted = name.toLower();
    // The entry is read behind the gate and before `launch` stops anything: when it is unusable,
    // this fails and the old server stays.
    return gateOf(wanted).run([&] { return launch(entry(wanted, file)); });
}

void MCP::start(const MCPCatalog &catalog)
{
    for (const Server &server : servers())
        server->stop();
    Started now{.servers = {}, .problems = catalog.problems.values()};
    if (!catalog.damage.isEmpty())
        now.problems.append(catalog.damage);
    for (const MCPServerSettings &settings : catalog.servers)
        now.servers.append(std::make_shared<MCPServer>(settings));
    {
        const std::lock_guard lock(mutex);
        // They are in the table before they connect, so `servers` and `reports` show them
        // meanwhile, and afterwards also those that failed.
        started[place()] = now;
    }
    std::vector<Task<void>> connecting;
    // Each connects in a task of its own, so a slow server doesn't hold up the others; the loop
    // below waits for them.
    for (const Server &server : now.servers)
        connecting.emplace_back([server] { server->connect(); });
    for (Task<void> &each : connecting)
        each.get();
}

void MCP::stop()
{
    const auto all = [] {
        const std::lock_guard lock(mutex);
        // Empties the table in one step, so from here on nobody finds these servers there, and the
        // stopping happens without the lock.
        return std::exchange(started, {});
    }();
    for (const Started &those : all)
        for (const Server &server : those.servers)
            server->stop();
}

void MCP::restart()
{
    stop();
    start(load());
}

void MCP::stopNow()
{
    JSONRPCProcess::stopAll();
}

static Server runningWith(const MCPServerSettings &settings)
{
    // Null also for a server that runs with settings the file no longer has: to callers that is
    // one that still has to be started.
    const Server server = MCP::server(settings.name);
    return server && server->isRunning() && server->settings() == settings ? server : nullptr;
}

QList<Connector> MCP::connectors()
{
    const MCPCatalog catalog = load();
    // Ends outdated servers first, so that none of them lingers beside the entry that replaced it.
    followList(catalog);
    QList<Connector> connectors;
    for (const MCPServerSettings &settings : catalog.servers) {
        // An entry that names no workspaces is for all of them.
        if (!settings.workspaces.isEmpty() && !settings.workspaces.contains(Workspaces::current().handle))
            continue;
        const Server running = runningWith(settings);
        const std::optional<Connector> connector = running ? running->connector() : std::nullopt;
        connectors.append(connector.value_or(Connector{.name = settings.name,
            .title = settings.name,
            .description = settings.purpose(),
            .kind = Connector::Kind::MCP,
            .instructions = {},
            .tools = {},
            .call = {}}));
    }
    return connectors;
}

static PermissionRequest requestFor(const MCPServerSettings &settings)
{
    // Made from the settings alone, because `running` builds the request a second time and
    // compares it with the one that was allowed. Of the variables it shows the names, not the
    // values.
    const QString subject = settings.name + ": " + settings.location(), name = "“" + settings.name + "”";
    const QStringList variables = settings.variables().keys();
    return {.tool = "Server",
        .subject = subject,
        .actions = QList<PermissionRequest::Action>{{.text = subject}},
        .question = (settings.isRemote() ? "Connect to " : "Start ") + name + '?',
        .preview = variables.isEmpty() ? std::nullopt : std::optional(variables.join('\n')),
        .plain = settings.isRemote() ? "Connect to " + name + "? What agents give it leaves this " MACHINE "."
                                     : "Start " + name + "? It's a program of its own, and can do on this " MACHINE " whatever you can."};
}

std::optional<PermissionRequest> MCP::startRequest(const QString &name)
{
    try {
        const MCPServerSettings settings = entry(name);
        return runningWith(settings) ? std::nullopt : std::optional(requestFor(settings));
    } catch (const Failure &) {
        return {}; // `running` says why
    }
}

Server MCP::running(const QString &name, const std::optional<PermissionRequest> &allowed)
{
    return gateOf(name).run([&] {
        const MCPServerSettings settings = entry(name);
        // Whoever waited at the gate while another caller started the server gets that one,
        // without a permission of its own.
        if (const Server running = runningWith(settings))
            return running;
        // When the location changes between the question and this moment, the two requests differ
        // and nothing starts. An empty `allowed` equals no request, so a server that ended after
        // `startRequest` found it running isn't started unasked.
        if (allowed != requestFor(settings))
            throw Failure(name + " has changed or ended just now: use use_connector again.");
        const Server server = launch(settings);
        // A failed start shows in the status. By then `launch` has put the server in the table, so
        // reports can show the failure too.
        if (const auto status = server->status(); const auto *failed = std::get_if<MCPServerStatus::Failed>(&status.value))
            throw Failure(name + " didn't start: " + failed->message);
        return server;
    });
}

static MCPServerReport reportOf(const Server &server)
{
    const MCPServerSettings &settings = server->settings();
    MCPServerReport report{.name = settings.name,
        .description = server->isRunning() ? settings.purpose() : settings.description,
        .location = settings.location(),
        .isRemote = settings.isRemote(),
        .status = server->status(),
        .tools = server->tools(),
        .workspaces = settings.workspaces,
        .creation = settings.creation.isEmpty() ? std::nullopt : std::optional(settings.creation),
        .variables = settings.variables().keys()};
    // `install` writes a variable without a known value as an empty text, and it counts as missing
    // here until `set` fills it.
    for (const auto &[variable, value] : settings.variables().asKeyValueRange())
        if (value.isEmpty())
            report.missing.append(variable);
    return report;
}

QList<MCPServerReport> MCP::reports()
{
    QList<MCPServerReport> reports;
    for (const Server &server : servers())
        reports.append(reportOf(server));
    return reports;
}

std::optional<MCPServerReport> MCP::report(const QString &name)
{
    const Server server = MCP::server(name.toLower());
    return server ? std::optional(reportOf(server)) : std::nullopt;
}
