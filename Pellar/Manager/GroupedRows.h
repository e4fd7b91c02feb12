#pragma once

#include "Platform/Record.h"
#include "Platform/Rows.h"

// A titled list among several, for views.
struct ShownGroup {
    Q_GADGET
    FIELD(QString, id)
    FIELD(QString, title)
    FIELD(QString, nothing) // stands there while it is empty
    FIELD(QVariant, head) // the record that it is about, if there is one
    FIELD(QAbstractItemModel *, rows)
    FIELD(int, count)
public:
    bool operator==(const ShownGroup &) const = default;
};

// Several lists whose rows change in place. A view keeps its place in each.
template <class Row, auto identity>
class GroupedRows {
public:
    explicit GroupedRows(QObject *owner) : owner_(owner) { }

    Rows<ShownGroup, &ShownGroup::id> *groups() { return &groups_; }

    void show(QList<std::pair<ShownGroup, QList<Row>>> lists)
    {
        QList<ShownGroup> groups;
        for (auto &[group, rows] : lists) {
            while (std::ranges::find(groups, group.id, &ShownGroup::id) != groups.end())
                group.id += '+';
            Rows<Row, identity> *&own = rows_[group.id];
            if (!own)
                own = new Rows<Row, identity>(owner_);
            own->show(rows);
            group.rows = own;
            group.count = rows.size();
            groups.append(group);
        }
        groups_.show(groups);
    }

private:
    QObject *const owner_;
    QHash<QString, Rows<Row, identity> *> rows_;
    Rows<ShownGroup, &ShownGroup::id> groups_;
};
