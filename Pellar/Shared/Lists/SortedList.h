#pragma once

#include "Platform/Rows.h"
#include "Platform/Settable.h"
#include "Shared/Lists/ListOrder.h"

#include <QDateTime>

// A list at a window's side, as its user sorts and searches it. The view that shows it makes it, and keeps the choices in it:
//   AgentList { id: agents; personnel: page.personnel; wanted: field.text }    ListView { model: agents.rows }
class SortedList : public QObject {
    Q_OBJECT
    QML_ANONYMOUS
    Q_PROPERTY(QAbstractItemModel *rows READ rows CONSTANT)
    SETTABLE(ListOrder::Value, order)
    SETTABLE(QString, wanted) // what is searched for
    SETTABLE(QDateTime, now, QDateTime::currentDateTimeUtc()) // for lists that go by the time of day

public:
    explicit SortedList(QObject *parent) : QObject(parent)
    {
        connect(this, &SortedList::orderChanged, this, [this] { update(); });
        connect(this, &SortedList::wantedChanged, this, [this] { update(); });
        connect(this, &SortedList::nowChanged, this, [this] { update(); });
    }
    virtual QAbstractItemModel *rows() = 0;

protected:
    // Shows what is to be listed now.
    virtual void update() = 0;
};
