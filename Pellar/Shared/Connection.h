#pragma once

#include "Platform/Descriptor.h"
#include "Platform/Observed.h"

#include <QSocketNotifier>
#include <QtQml/qqmlregistration.h>

// Whether this computer can reach the Internet: whether it has a way out of its own network. Views follow it, each with their own:
//   Connection { id: connection }    connection.isOnline
class Connection : public QObject {
    Q_OBJECT
    QML_ELEMENT
    OBSERVED(bool, isOnline)

public:
    explicit Connection(QObject *parent = nullptr);

    // As it is now. `folder` is where the system tells its routes.
    static bool hasWayOut(const QString &folder = "/proc/net");

private:
    void hear();

    Descriptor changes_; // of the system's routes
    std::unique_ptr<QSocketNotifier> notifier_;
};
