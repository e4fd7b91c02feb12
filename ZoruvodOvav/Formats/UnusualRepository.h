#pragma once

#include <QStringList>

// A git repository that is more than an ordinary clone: its own settings or hooks may have git run programs, whoever wrote them.
struct UnusualRepository {
    // Begins what stands for its programs among the commands of a line, which rules may allow, too.
    static constexpr auto mark = "git # ";

    QString folder;
    QStringList own; // what makes it unusual: "core.fsmonitor = ./check", "hooks/pre-commit"
    QString state; // tells one set of these from another

    // Those that git may use when it is given these files and folders: the ones around them, with their submodules.
    static QList<UnusualRepository> around(const QStringList &paths);
    // Whether an ordinary clone may have the setting, as "user.name" or "remote.origin.url". No program runs by it.
    static bool isOrdinary(const QString &name, const QString &value);
    bool operator==(const UnusualRepository &) const = default;
};
