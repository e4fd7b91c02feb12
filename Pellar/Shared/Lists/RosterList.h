#pragma once

#include "Shared/Lists/SortedList.h"

#include <QPointer>

// A list of all records of one kind. `records` is the roster's property with them, `changed` its signal; `detail` is a field of the
// record that is searched beside its name and handle.
//   class TeamList : public RosterList<TeamRoster, Team, &TeamRoster::teams, &TeamRoster::teamsChanged, &Team::description>
template <class Roster, class Record, auto records, auto changed, auto detail>
class RosterList : public SortedList {
public:
    explicit RosterList(QObject *parent) : SortedList(parent) { }

    Roster *roster() const { return roster_; }
    void setRoster(Roster *roster)
    {
        roster_ = roster;
        connect(roster, changed, this, [this] { update(); });
        update();
    }
    Rows<Record, &Record::handle> *rows() override { return &rows_; }

private:
    void update() override
    {
        const auto texts = [](const Record &record) { return QStringList{record.name, record.handle, record.*detail}; };
        if (roster_)
            rows_.show(ListOrder::listed((roster_->*records)(), order(), wanted(), &Record::name, texts));
    }

    QPointer<Roster> roster_;
    Rows<Record, &Record::handle> rows_;
};
