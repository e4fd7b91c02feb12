#pragma once

#include "Platform/Record.h"
#include "Platform/Wait.h"

#include <QStringList>

// A folder that holds one body of work: its agents, people, teams, projects, chats, and all that the agents make.
struct Workspace {
    Q_GADGET
    FIELD(QString, handle) // "default", or the folder's name
    FIELD(QString, name)
    FIELD(QString, description)
    FIELD(QString, brief) // what every session in it should know
    OPTIONAL_FIELD(QStringList, connectors) // those that its sessions may use; absent: all
    FIELD(QString, symbol)
    FIELD(QString, folder)
    Q_PROPERTY(bool isDefault READ isDefault)
public:
    bool isDefault() const { return handle == "default"; }
    QString file() const { return folder + "/WORKSPACE.md"; }
    QString extensions() const { return folder + "/extensions"; }
    QString files() const { return folder + "/files"; }
    bool operator==(const Workspace &) const = default;
};

namespace Workspaces {

inline constexpr auto defaultHandle = "default";

// The workspace that running work carries with it. Use `current` and `within`.
extern const Bound<Workspace> bound;

// The workspace in force for the running work: the one bound around it, else the one that the windows show.
Workspace current();

// The one that the windows show, whatever is bound.
Workspace shown();

// Runs the body, and all work that it starts, in a workspace.
template <class Body>
auto within(const Workspace &workspace, Body &&body)
{
    return bound.with(workspace, std::forward<Body>(body));
}

// Makes it the one that the windows show.
void open(const Workspace &workspace, bool remembered, const QString &data);

// The default workspace first, the others by handle.
QList<Workspace> discover(const QString &data);
Workspace read(const QString &folder, const QString &handle);
std::optional<Workspace> named(const QString &handle, const QString &data);

QString lastUsedFile(const QString &data);
Workspace lastUsed(const QString &data);
void remember(const Workspace &workspace, const QString &data);

Workspace create(const QString &name, const QString &handle, const QString &description, const QString &symbol, const QString &data);
Workspace rename(const Workspace &workspace, const QString &name);
Workspace setSymbol(const Workspace &workspace, const QString &symbol);
void remove(const Workspace &workspace, const QString &data);

}

// Keeps the paths and commands of a session inside its own workspace. Both paths are absolute, with every link in them followed.
struct WorkspaceFence {
    QString root; // the data folder
    QString own; // the workspace's; the same as `root` for the default one

    QString others() const; // the folder that holds them, perhaps with the own one in it
    bool keepsOut(const QString &path) const;
    bool isNamed(const QString &command) const;
    bool operator==(const WorkspaceFence &) const = default;
};
