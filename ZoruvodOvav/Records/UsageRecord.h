#pragma once

#include "Platform/Names.h"
#include "Providers/Model.h"

#include <QDateTime>
#include <optional>

// One paid call.
struct UsageEntry {
    QDateTime at;
    QString kind; // what it was for: "turn", "summary", "image" …
    QString model; // "provider/id", or a media generator's name
    QString session;
    QString agent;
    QString project;
    Usage usage;
    double cost = 0; // dollars
    bool operator==(const UsageEntry &) const = default;
};

// The log of a workspace's paid calls: a file that only grows.
struct UsageRecord {
    enum class Grouping { Model, Agent, Session, Project, Kind, Day };
    struct Total {
        qint64 count = 0;
        Usage usage;
        double cost = 0;
        bool operator==(const Total &) const = default;
    };

    QString file;

    static UsageRecord current(); // of the current workspace
    void add(const UsageEntry &entry) const;
    QList<UsageEntry> entries(const std::optional<QDateTime> &since = {}) const;
    Total total(const std::optional<QDateTime> &since = {}) const;
    static Total total(const QList<UsageEntry> &entries);
    QList<std::pair<QString, Total>> totals(Grouping by, const std::optional<QDateTime> &since = {}) const;
    bool operator==(const UsageRecord &) const = default;
};
