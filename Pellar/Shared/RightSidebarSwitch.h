#pragma once

#include "Platform/Record.h"
#include "Platform/Settable.h"

#include <QMap>
#include <QVariant>
#include <QtQml/qqmlregistration.h>

// Whether the right sidebar of one window shows. Each place has a usual answer, which the user can change for that place.
class RightSidebarSwitch : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(bool hasPlace READ hasPlace NOTIFY changed) // without one there is no sidebar, and nothing to switch
    Q_PROPERTY(bool isShown READ isShown NOTIFY changed) // at the place on screen
    SETTABLE(bool, isHiddenWithAll) // with all the columns at the sides

public:
    explicit RightSidebarSwitch(QObject *parent = nullptr) : QObject(parent)
    {
        connect(this, &RightSidebarSwitch::isHiddenWithAllChanged, this, &RightSidebarSwitch::changed);
    }

    // What is in the middle of the window now; `isUsual`: its sidebar shows as long as the user hasn't chosen otherwise there.
    Q_INVOKABLE void enter(const QString &place, bool isUsual);
    Q_INVOKABLE void leave(); // for something without a sidebar
    Q_INVOKABLE void toggle();

    bool hasPlace() const { return !place_.isEmpty(); }
    bool isShown() const { return hasPlace() && !isHiddenWithAll() && chosen_.value(place_, isUsual_); }
    Q_SIGNAL void changed();

private:
    QString place_;
    bool isUsual_ = false;
    QMap<QString, bool> chosen_; // by the place
};
