/*
 * Keeps secrets out of the list: `keep` stores one under a key and has `set` write a reference
 * such as "keychain:mcp.files.TOKEN" in its place, which `resolved` later turns back into the
 * value. Which stores are used is up to the function given to `useSecrets`.
 */
#include "Connectors/MCP/MCP.h"

static std::mutex mutex;
static std::function<Keys(const Workspace &)> source;

void MCP::useSecrets(const std::function<Keys(const Workspace &)> &secrets)
{
    const std::lock_guard lock(mutex);
    source = secrets;
}

static Keys secretsOf(const Workspace &workspace)
{
    // Copied under the lock but called without it, so the function may take its time.
    const auto secrets = [] {
        const std::lock_guard lock(mutex);
        return source;
    }();
    return secrets ? secrets(workspace) : Keys();
}

static const QString mark = "keychain:";

static QString keyOf(const QString &variable, const QString &name)
{
    // The dot after the name matters to prefix checks: "mcp.git." doesn't match the keys of
    // "github".
    return "mcp." + name + '.' + variable;
}

QMap<QString, QString> MCP::resolved(const QMap<QString, QString> &values, const QString &name)
{
    QMap<QString, QString> resolved = values;
    for (QString &value : resolved) {
        if (!value.startsWith(mark))
            continue;
        const QString key = value.mid(mark.size());
        // Any other key isn't this server's: a vendor's, for one.
        value = key.startsWith(keyOf("", name)) ? secretsOf(Workspaces::current()).key(key).value_or("") : "";
    }
    return resolved;
}

MCP::Server MCP::keep(const QString &secret, const QString &variable, const QString &name, const QString &file)
{
    const QString server = entry(name.toLower(), file).name, key = keyOf(variable, server);
    // Stored before `set`, which may restart the server and so need the value at once.
    secretsOf(Workspaces::current()).set(secret, key);
    return set(variable, mark + key, server, file);
}

void MCP::forgetSecrets(const Workspace &workspace, const QString &name)
{
    for (const std::shared_ptr<KeyStore> &store : secretsOf(workspace).stores)
        try {
            for (const QString &key : store->names())
                if (name.isEmpty() || key.startsWith(keyOf("", name), Qt::CaseInsensitive))
                    store->set({}, key);
        } catch (const NoKeyring &) {
            // Then it holds none.
        }
}
