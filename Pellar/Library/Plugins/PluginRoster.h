#pragma once

#include "Connectors/MCP/MCPServerSettings.h"
#include "Records/Blueprint.h"
#include "Records/Skill.h"
#include "Shared/Lists/Roster.h"
#include "Shared/Lists/SortedList.h"
#include "Tools/Connector.h"

#include <QPointer>

// What extends the agents.
namespace PluginKind {
Q_NAMESPACE
QML_ELEMENT

enum Value { Skills, Connectors, Blueprints, AddOns };
Q_ENUM_NS(Value)

}

struct PluginFact {
    Q_GADGET
    FIELD(QString, symbol)
    FIELD(QString, words)
public:
    bool operator==(const PluginFact &) const = default;
};

struct PluginEntry {
    Q_GADGET
    FIELD(QString, title)
    FIELD(QString, tag) // a short label beside the title, or empty
    FIELD(QString, text)
    FIELD(QString, note)
public:
    bool operator==(const PluginEntry &) const = default;
};

struct PluginSection {
    Q_GADGET
    FIELD(QString, title)
    FIELD(bool, isNumbered)
    FIELD(QList<PluginEntry>, entries)
public:
    bool operator==(const PluginSection &) const = default;
};

// What a connector needs and nobody may read: a key for its service, for one.
struct PluginSecret {
    Q_GADGET
    FIELD(QString, name)
    FIELD(bool, isKept)
    FIELD(QString, about) // what it is and where to get it, or empty
public:
    bool operator==(const PluginSecret &) const = default;
};

// A skill, a connector or a blueprint as it is shown.
struct PluginItem {
    Q_GADGET
    FIELD(PluginKind::Value, kind)
    FIELD(QString, name) // its handle; no other of its kind has it
    FIELD(QString, title)
    FIELD(QString, description)
    FIELD(bool, isBuiltIn)
    FIELD(QString, detail)
    FIELD(QList<PluginFact>, facts)
    FIELD(QString, location) // of the user's own, or empty
    FIELD(QList<PluginSection>, sections)
    FIELD(QList<PluginSecret>, secrets)
    Q_PROPERTY(QString summary READ summary)
public:
    static PluginItem of(const Skill &skill);
    static PluginItem of(const Connector &connector);
    static PluginItem of(const MCPServerSettings &server);
    static PluginItem of(const Blueprint &blueprint);
    static QString titleOf(const QString &handle); // "Deep Research"

    QString summary() const; // "Built in · 3 tools"
    bool operator==(const PluginItem &) const = default;
};

// The skills, connectors and blueprints that the agents of a workspace can use.
class PluginRoster : public Roster {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made for a workspace")
    OBSERVED(QList<PluginItem>, items) // by name

public:
    explicit PluginRoster(const Workspace &workspace);

    // Keeps a secret of an MCP server in the keyring, in place of the one before.
    Q_INVOKABLE void keep(const QString &secret, const QString &name, const QString &server, Outcome *outcome);
};

// Those of one kind, as a list of them shows them:    PluginList { id: skills; plugins: toolbox.plugins; kind: PluginKind.Skills }
class PluginList : public SortedList {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(PluginRoster *plugins MEMBER plugins_ WRITE setPlugins REQUIRED)
    SETTABLE(PluginKind::Value, kind)

public:
    explicit PluginList(QObject *parent = nullptr);

    void setPlugins(PluginRoster *plugins);
    Rows<PluginItem, &PluginItem::name> *rows() override { return &rows_; }

private:
    void update() override;

    QPointer<PluginRoster> plugins_;
    Rows<PluginItem, &PluginItem::name> rows_;
};
