#pragma once

#include "Platform/Descriptor.h"
#include "Platform/Observed.h"
#include "Platform/Settable.h"

#include <QSocketNotifier>
#include <QtQml/qqmlregistration.h>

// The date and the time of day, as long as somebody looks. It is right from the first moment after the computer has slept, or after
// its clock was set.
class Clock : public QObject {
    Q_OBJECT
    QML_ELEMENT
    OBSERVED(QString, date)
    OBSERVED(QString, time)
    SETTABLE(bool, isShown)

public:
    explicit Clock(QObject *parent = nullptr);

private:
    void tell();

    Descriptor minutes_;
    std::unique_ptr<QSocketNotifier> notifier_;
};
