#pragma once

#include "Permissions/Approvals.h"

#include <QtQml/qqmlregistration.h>

// What the user does with a question that waits: reads it, leaves out some of its choices, and answers. All that belongs to the one
// question: another that takes its place begins anew.
class PendingQuestion : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(PendingApproval pending READ pending WRITE setPending NOTIFY pendingChanged)
    Q_PROPERTY(QString title READ title NOTIFY pendingChanged)
    Q_PROPERTY(QString caller READ caller NOTIFY pendingChanged)
    Q_PROPERTY(QString allowed READ allowed NOTIFY pendingChanged)
    Q_PROPERTY(bool isPlain READ isPlain NOTIFY pendingChanged)
    Q_PROPERTY(bool isLong READ isLong NOTIFY pendingChanged)
    Q_PROPERTY(bool hasDetails READ hasDetails NOTIFY pendingChanged)
    Q_PROPERTY(QVariantList offered READ offered NOTIFY pendingChanged)
    Q_PROPERTY(QString allowing READ allowing NOTIFY leftOutChanged)
    OBSERVED(QList<int>, leftOut) // the places of the choices that the user doesn't want
    OBSERVED(bool, showsDetails)

public:
    using QObject::QObject;

    const PendingApproval &pending() const { return pending_; }
    void setPending(const PendingApproval &pending);
    Q_SIGNAL void pendingChanged();

    QString title() const;
    QString caller() const; // the agent and its tool
    QString allowed() const; // what "always" would add, or nothing
    bool isPlain() const; // asked in plain words, so that what exactly would be done is a detail
    bool isLong() const; // the line of a chat's step would cut off what exactly would be done
    bool hasDetails() const;
    QVariantList offered() const; // the facts of a model that is offered, each with a "label" and a "value"
    QString allowing() const; // what the button says

    Q_INVOKABLE void toggleDetails() { set_showsDetails(!showsDetails()); }
    Q_INVOKABLE void toggle(int choice);

    Q_INVOKABLE void allow();
    Q_INVOKABLE void allowAlways();
    Q_INVOKABLE void refuse();
    // Questions have changed their places: what the user is about to press may be another one's button by now.
    Q_INVOKABLE static void moved();
    Q_SIGNAL void answered(const QUuid &id, const ApprovalAnswer &answer);

private:
    void answer(const ApprovalAnswer &answer);

    PendingApproval pending_;
};
