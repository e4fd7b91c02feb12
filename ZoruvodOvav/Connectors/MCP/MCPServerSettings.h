#pragma once

#include <QMap>
#include <QStringList>
#include <QUrl>
#include <optional>

// A server that others made, as a workspace's mcp.json lists it: a program of this computer, or an address.
struct MCPServerSettings {
    QString name{}; // lower case
    QString command{};
    QStringList arguments{};
    QMap<QString, QString> environment{}; // a value such as "keychain:mcp.tracker.TOKEN" names a secret in the user's keyring
    QString description{};
    std::optional<QUrl> url{};
    QMap<QString, QString> headers{}; // of each request; they may name secrets too
    QStringList workspaces{}; // the handles of those that may use it; empty: all
    QString creation{}; // the folder of the creation that it was built from, or empty

    bool isRemote() const { return url.has_value(); }
    QString commandLine() const; // for the shell
    QString location() const; // for people: the command line, or the address without what may be secret in it
    QString purpose() const; // for agents. What the server says of itself isn't told to those that don't use it.

    // What it is given and may be secret: the variables of a program, the headers of an address.
    const QMap<QString, QString> &variables() const { return isRemote() ? headers : environment; }
    bool operator==(const MCPServerSettings &) const = default;
};

// What an mcp.json holds.
struct MCPCatalog {
    QList<MCPServerSettings> servers{};
    QMap<QString, QString> problems{}; // a sentence for each entry that can't be used, by its name as written
    QString damage{}; // a sentence when nothing in the file can be used
};
