#pragma once

#include "Connectors/Desktop/CalendarStore.h"
#include "Connectors/Desktop/Calendars/CalendarComponents.h"
#include "Connectors/Desktop/SourceRegistry.h"

#include <QHash>
#include <QSet>

using Client = std::shared_ptr<ECalClient>;

// The calendars of Evolution Data Server. How it changes them stands in EvolutionChanges.cpp.
class EvolutionCalendars : public CalendarStore {
public:
    explicit EvolutionCalendars(std::stop_token stop) :
        work_(stop, std::chrono::seconds(120)), registry_(SourceRegistry::opened(work_, noCalendars))
    {
    }

    QList<CalendarList> lists(CalendarKind kind) override;
    QList<CalendarEntry> events(const QList<CalendarList> &lists, const QDateTime &from, const QDateTime &to) override;
    QList<CalendarEntry> entries(const QList<CalendarList> &lists) override;
    std::optional<CalendarEntry> entry(CalendarKind kind, const QString &id) override;
    CalendarEntry add(const CalendarList &list, const CalendarChange &entry) override;
    CalendarEntry change(const CalendarEntry &entry, const CalendarChange &change, bool andFollowing) override;
    void remove(const CalendarEntry &entry, bool andFollowing) override;
    QStringList troubles() const override { return troubles_; }

private:
    using Component = CalendarComponents::Component;
    using Property = CalendarComponents::Property;
    using Form = CalendarComponents::Form;

    // What takes several steps isn't stopped between them: an event would be there twice, or half changed.
    void finishSteps() { finishing_.emplace(std::stop_token(), std::chrono::seconds(30)); }
    const GLibWork &work() const { return finishing_ ? *finishing_ : work_; }

    const Client &client(const CalendarList &list);
    Client connected(const CalendarList &list);
    Form formOf(const Property &property, const Client &client) const;
    std::optional<QDateTime> momentIn(const Property &property, const Client &client) const;
    std::optional<QDateTime> moment(ICalComponent *component, ICalPropertyKind kind, const Client &client, Form *form = nullptr) const;
    std::optional<CalendarSpan> spanOf(ICalComponent *component, const Client &client) const;

    Component begunLater(ICalComponent *event, const QDateTime &time, const Client &client) const;
    QList<CalendarSpan> occurrences(ICalComponent *event, const QDateTime &from, const QDateTime &to, const Client &client) const;
    QList<Component> found(const CalendarList &list, const QString &query);
    CalendarEntry read(ICalComponent *component, const CalendarList &list);
    const QSet<QString> &ownAddresses();

    void apply(const CalendarChange &change, const Component &component, const Client &client, const Client &target);
    void applyTimes(const CalendarSpan &span, const Component &component, const Client &client, const Client &target);
    void moveDates(ICalComponent *component, const CalendarComponents::Shift &shift, const Client &client) const;
    void applyDue(const CalendarChange::Due &due, const Component &component, const Client &client, const Client &target);
    Form knownZone(Form form, const Client &target);
    void knownZones(ICalComponent *component, const Client &client, const Client &target);

    QString create(const Component &component, const Client &client);
    QString handOver(const CalendarEntry &entry, bool isWhole, const Component &component, const Client &client);
    void modify(const Component &component, ECalObjModType how, const Client &client);
    void erase(const QString &uid, const QString &occurrence, ECalObjModType how, const Client &client);
    void changeOne(const CalendarEntry &entry, const CalendarChange &change, CalendarEntry &changed);
    void changeFollowing(const CalendarEntry &entry, const CalendarChange &change, CalendarEntry &changed);
    void eraseOne(const CalendarEntry &entry, const Client &client);
    void eraseFollowing(const CalendarEntry &entry, const Client &client);
    Component master(const QString &uid, const Client &client) const;
    bool hasSingleDates(const QString &uid, const Client &client) const;
    Component instance(const CalendarEntry &entry, ICalComponent *master);
    QList<Component> changedOnes(const QString &uid, const QDateTime &from, const Client &client) const;
    bool isFirst(const QDateTime &occurrence, ICalComponent *master, const Client &client) const;
    void keepDates(ICalComponent *component, const std::function<bool(const QDateTime &)> &isKept, const Client &client) const;
    void endBefore(const QDateTime &occurrence, ICalComponent *master, const Client &client) const;
    void beginWith(const QDateTime &occurrence, ICalComponent *instance, ICalComponent *master, const Client &client) const;

    const GLibWork work_;
    std::optional<GLibWork> finishing_;
    const std::shared_ptr<GDBusConnection> bus_ = sessionBus(work_);
    const OwnContext context_;
    const std::shared_ptr<ESourceRegistry> registry_;
    QHash<QString, Client> clients_;
    std::optional<QSet<QString>> addresses_;
    QStringList troubles_;
};
