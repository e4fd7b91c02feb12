/*
 * Reads and changes the file that lists a workspace's servers. `load` gives each entry to
 * `settingsOf` and sorts it into usable settings or a problem, or reports the whole file as
 * damaged; `entry` and `fault` look things up in a fresh load. `install`, `set` and `remove` edit
 * through `changeEntries`, which reads, changes and writes one caller at a time, and only then
 * start, restart or let go of the server, since a start reads its entry from the file again. Names
 * are matched in lower case, however the file spells them.
 */
#include "Connectors/Connectors.h"
#include "Connectors/MCP/MCP.h"
#include "Formats/PathPattern.h"
#include "Platform/Files.h"
#include "Platform/Gate.h"
#include "Platform/Json.h"
#include "Platform/Wording.h"

#include <QDir>
#include <map>

static const QString noServer = "mcp.json has no server called ";

QString MCP::file()
{
    return Workspaces::current().extensions() + "/mcp.json";
}

QString MCP::programs()
{
    return Workspaces::current().extensions() + "/servers";
}

static bool isName(const QString &name)
{
    // Goes by whole code points, since a letter outside the basic plane is two surrogates in a
    // QString and neither of them counts as a letter. Dots and slashes don't pass, so a name is
    // one plain folder under `programs` and one part of a secret's key.
    return !name.isEmpty() && std::ranges::all_of(name.toUcs4(), [](char32_t letter) {
        return QChar::isLetterOrNumber(letter) || letter == U'-' || letter == U'_';
    });
}

static bool isRemote(const Json &entry)
{
    static const QStringList types{"http", "sse", "streamable-http"};
    // A "url" is enough, whatever the type says. A remote type without one counts too, so the user
    // hears that the url is missing and not that a command is.
    return JsonObject::member(entry, "url") || types.contains(JsonObject::text(entry, "type").value_or(""));
}

static QUrl addressOf(const Json &entry)
{
    // `isRemote` accepts "sse" so that such an entry gets here and fails with this sentence.
    if (JsonObject::text(entry, "type") == "sse")
        throw Failure(
            "it uses the older SSE transport, which the harness doesn't speak; use the server's HTTP address (\"type\": \"http\").");
    const QUrl url(JsonObject::text(entry, "url").value_or(""), QUrl::StrictMode);
    const QString host = url.host().toLower();
    if (!url.isValid() || host.isEmpty() || (url.scheme() != "https" && url.scheme() != "http"))
        throw Failure("it needs a \"url\" starting with https://.");
    // Plain http to a port on localhost passes, to another host it doesn't. QUrl gives an IPv6
    // host without its brackets, hence the bare form in the comparison.
    if (url.scheme() == "http" && host != "localhost" && host != "127.0.0.1" && host != "::1")
        throw Failure("its url needs to start with https:// (http:// is only for a server on this " MACHINE ").");
    return url;
}

// Fails with the reason why it can't be used.
static MCPServerSettings settingsOf(const QString &name, const Json &entry)
{
    const auto text = [&](const char *member) { return JsonObject::text(entry, member).value_or(""); };
    const auto table = [&](const char *member) {
        return JsonObject::table(JsonObject::object(entry, member)).value_or(QMap<QString, QString>());
    };
    if (!isName(name))
        throw Failure("a server's name needs letters, numbers, - and _ only.");
    MCPServerSettings settings{.name = name.toLower(), .description = text("description")};
    // One workspace may be written as a plain text instead of a list: "work" and ["work"] give the
    // same.
    const std::optional<QString> only = JsonObject::text(entry, "workspaces");
    for (const QString &handle : only ? QStringList{*only} : JsonObject::texts(entry, "workspaces").value_or(QStringList()))
        settings.workspaces.append(handle.toLower());
    if (isRemote(entry)) {
        settings.url = addressOf(entry);
        settings.headers = table("headers");
        // A remote entry ends here, so its "command", "args", "env" and "creation" are ignored.
        return settings;
    }
    settings.command = text("command");
    if (settings.command.isEmpty())
        throw Failure("it needs a \"command\" to run.");
    settings.arguments = JsonObject::texts(entry, "args").value_or(QStringList());
    settings.environment = table("env");
    settings.creation = text("creation");
    return settings;
}

MCPCatalog MCP::load(const QString &file)
{
    MCPCatalog catalog;
    const auto understand = [&]() -> Json {
        const std::optional<QByteArray> text = Files::read(file);
        // No file means no servers, which isn't damage. Text that can't be parsed becomes a null
        // value instead, in which no "mcpServers" is found, and so it fails below.
        if (!text)
            return Json::object();
        const Json root = JsonText::read(*text).value_or(Json());
        const Json *servers = JsonObject::member(root, "mcpServers");
        if (!servers || !servers->is_object())
            throw Failure(PathPattern::abbreviated(file) + " isn't valid: it needs {\"mcpServers\": { … }}.");
        return *servers;
    };
    Json servers;
    try {
        servers = understand();
    } catch (const Failure &failure) {
        catalog.damage = failure.message();
        return catalog;
    }
    // Puts the entries in the order of their written names. With both "Files" and "files" the
    // capital one comes first, and as both become "files", `entry` finds that one. Entries that
    // aren't objects are passed over without a problem.
    std::map<QString, Json> sorted;
    for (const auto &[name, entry] : servers.items())
        if (entry.is_object())
            sorted[QString::fromStdString(name)] = entry;
    for (const auto &[name, entry] : sorted)
        try {
            catalog.servers.append(settingsOf(name, entry));
        } catch (const Failure &failure) {
            // One bad entry becomes a sentence under its written name, and the others still load.
            catalog.problems[name] = name + ": " + failure.message();
        }
    return catalog;
}

static std::optional<QString> faultIn(const MCPCatalog &catalog, const QString &name)
{
    // A damaged file comes first, since `load` then gives neither servers nor problems to look
    // through. `name` has to be in lower case; only the written one is lowered.
    if (!catalog.damage.isEmpty())
        return catalog.damage;
    for (const auto &[written, problem] : catalog.problems.asKeyValueRange())
        if (written.toLower() == name)
            return problem;
    return {};
}

std::optional<QString> MCP::fault(const QString &name)
{
    return faultIn(load(), name);
}

MCPServerSettings MCP::entry(const QString &name, const QString &file)
{
    const MCPCatalog catalog = load(file);
    // The usable entries come first, so a faulty second spelling of the same name does no harm.
    if (const auto found = std::ranges::find(catalog.servers, name, &MCPServerSettings::name); found != catalog.servers.end())
        return *found;
    throw Failure(faultIn(catalog, name).value_or(noServer + name + '.'));
}

// Everything else in the file stays as it was read. Nothing is written when `change` fails.
static void changeEntries(const QString &file, const std::function<void(Json &servers)> &change)
{
    // Makes reading, changing and writing one step. Otherwise two changes could start from the
    // same text, and the later write would undo the earlier one.
    static SerialGate gate;
    gate.run([&] {
        const std::optional<QByteArray> text = Files::read(file);
        // A file that doesn't exist starts as an empty object. One that can't be parsed becomes
        // null and is refused, because writing would replace all that its owner had in it.
        Json root = text ? JsonText::read(*text).value_or(Json()) : Json::object();
        if (!root.is_object())
            throw Failure(PathPattern::abbreviated(file) + " isn't valid JSON, so it can't be changed: fix it by hand first.");
        // `change` works on a copy, which goes back into the root after it has returned.
        Json servers = JsonObject::object(root, "mcpServers");
        change(servers);
        root["mcpServers"] = servers;
        Files::makeFolder(QFileInfo(file).path());
        Files::write(file, JsonText::pretty(root), QFile::ReadOwner | QFile::WriteOwner); // it may hold keys
    });
}

// People write names with capitals, too. Of several it is the one that `load` gives first.
static Json::iterator entryOf(const QString &server, Json &servers)
{
    auto found = servers.end();
    for (auto entry = servers.begin(); entry != servers.end(); ++entry)
        if (QString::fromStdString(entry.key()).toLower() == server && (found == servers.end() || entry.key() < found.key()))
            found = entry;
    return found;
}

MCP::Server MCP::install(const Installation &wanted, const QString &file)
{
    const QString name = wanted.name.toLower();
    if (!isName(name))
        throw Failure("A server's name needs letters, numbers, - and _ only.");
    // Agents know connectors by name, so a server must not share one with a built-in connector.
    if (std::ranges::any_of(Connectors::builtIn(), [&](const Connector &connector) { return connector.name == name; }))
        throw Failure(name + " is the name of a connector the harness has built in: the server needs another.");
    changeEntries(file, [&](Json &servers) {
        // The checks run inside the change, on the very text that gets replaced; a failure here
        // leaves the file as it was.
        Json old = Json::object();
        for (const auto &[written, entry] : servers.items())
            if (QString::fromStdString(written).toLower() == name) {
                // Without a `creation` a name that is taken is refused; with one, each entry of
                // that name has to carry the same.
                if (!wanted.creation || JsonObject::text(entry, "creation") != wanted.creation)
                    throw Failure(name + " is the name of a server you have already: give the connector another.");
                old = entry;
            }
        Json entry{{"command", wanted.command}, {"args", wanted.arguments}, {"description", wanted.description}};
        // Keeps the values of variables that are still wanted. If the old entry holds "a" for A
        // and "b" for B, and A and C are wanted now, the new one has "a" for A, an empty text for
        // C, and no B.
        for (const QString &variable : wanted.variables)
            entry["env"][variable.toStdString()] = JsonObject::text(JsonObject::object(old, "env"), variable.toUtf8()).value_or("");
        if (wanted.creation)
            entry["creation"] = *wanted.creation;
        if (!wanted.workspaces.isEmpty())
            entry["workspaces"] = wanted.workspaces;
        // Searches anew after each erase, as the erased iterator is no longer usable. "Files" and
        // "files" both go, and a single entry in lower case takes their place.
        for (auto own = entryOf(name, servers); own != servers.end(); own = entryOf(name, servers))
            servers.erase(own); // however it is written
        servers[name.toStdString()] = entry;
    });
    return restart(name, file);
}

MCP::Server MCP::set(const QString &variable, const QString &value, const QString &name, const QString &file)
{
    const QString server = name.toLower();
    // Asked before the change: once the file is written, the watching thread may end the server
    // for its outdated settings, and it would seem not to have been running.
    const bool runs = isRunning(server);
    changeEntries(file, [&](Json &servers) {
        const auto entry = entryOf(server, servers);
        if (entry == servers.end() || !entry->is_object())
            throw Failure(noServer + server + '.');
        // A remote server gets its values as headers, a program as environment. The member is
        // created as null when it's missing, and the next lines make a table of it.
        Json &variables = (*entry)[isRemote(*entry) ? "headers" : "env"];
        if (!JsonObject::table(variables))
            variables = Json::object();
        variables[variable.toStdString()] = value;
    });
    return runs ? restart(server, file) : nullptr;
}

void MCP::remove(const QString &name, const QString &file)
{
    const QString server = name.toLower();
    // When the name isn't listed this fails first, and the server, its folder and its secrets stay
    // untouched.
    changeEntries(file, [&](Json &servers) {
        const auto entry = entryOf(server, servers);
        if (entry == servers.end())
            throw Failure(noServer + server + '.');
        servers.erase(entry);
    });
    // Let go before the folder is deleted, since the program may be running from there.
    letGo(server);
    if (isName(server)) // or it would name another folder
        QDir(programs() + '/' + server).removeRecursively();
    forgetSecrets(Workspaces::current(), server);
}
