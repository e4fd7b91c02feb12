#pragma once

#include "Platform/Record.h"

#include <QMap>
#include <optional>

// One tab of a section. Tabs are known by their IDs.
struct ManagerTab {
    Q_GADGET
    FIELD(QString, id) // "operations.Flow"
    FIELD(QString, name)
    FIELD(QString, symbol)
    FIELD(QString, about)
public:
    bool operator==(const ManagerTab &other) const { return id == other.id; }
};

// One of the sections between which the window's rail chooses.
struct ManagerSection {
    Q_GADGET
    FIELD(QString, id)
    FIELD(QString, name)
    FIELD(QString, symbol)
public:
    QList<ManagerTab> tabs{};

    static const QList<ManagerSection> &all();
    static const ManagerSection *named(const QString &id); // null when there is none
    bool operator==(const ManagerSection &other) const { return id == other.id; }
};

// One row of the window's sidebar. Its ID says what it stands for, as those of a page's items do.
struct ManagerRow {
    Q_GADGET
    FIELD(QString, title)
    FIELD(QString, symbol)
    FIELD(QString, id)
public:
    bool operator==(const ManagerRow &) const = default;
};

struct ManagerGroup {
    QString title{};
    QList<ManagerRow> rows{};
    bool operator==(const ManagerGroup &) const = default;
};

// Where the user is in the window. Each section keeps its tab, and each tab its row.
struct ManagerChoice {
    QString section = "organization";
    QMap<QString, QString> tabs{}; // by the section's ID
    QMap<QString, ManagerRow> rows{}; // by the tab's ID

    const ManagerTab &tab() const;
    std::optional<ManagerRow> row() const;
    QString rowID() const { return rows.value(tab().id).id; } // empty without a row
    bool operator==(const ManagerChoice &) const = default;
};
