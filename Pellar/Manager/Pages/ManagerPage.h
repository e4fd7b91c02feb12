#pragma once

#include "Platform/Record.h"

#include <QList>
#include <optional>

// One entry of a page: a row of a list, or a chip. Its ID tells what it opens: "project/site", "chat/main/ada".
struct ManagerItem {
    Q_GADGET
    FIELD(QString, id)
    FIELD(QString, symbol)
    FIELD(QString, title)
    FIELD(QString, detail)
    FIELD(QString, trailing) // an amount, a count or a time at the row's end
    OPTIONAL_FIELD(double, share) // from 0 to 1, drawn as a bar
public:
    bool operator==(const ManagerItem &) const = default;
};

struct ManagerList {
    QString title{}; // no two of a page have the same
    QList<ManagerItem> items{};
    QString nothing{}; // stands there while the list is empty
    bool isCounted = true; // its heading says how many there are
    bool operator==(const ManagerList &) const = default;
};

// What a tab of the window shows: chips above lists.
struct ManagerPage {
    QList<ManagerItem> chips{};
    QList<ManagerList> lists{};
    bool inColumns = false; // the lists stand side by side
    bool operator==(const ManagerPage &) const = default;
};
