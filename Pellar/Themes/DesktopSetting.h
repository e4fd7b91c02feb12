#pragma once

#include <QDBusConnection>
#include <QDBusVariant>

// A switch in the user's desktop settings. It tells of its state once it is known, and of each change; of none where the desktop
// has no such setting.
class DesktopSetting : public QObject {
    Q_OBJECT

public:
    DesktopSetting(QDBusConnection bus, const QString &key, QObject *parent);

    Q_SIGNAL void told(bool isOn);

private:
    Q_SLOT void hear(const QString &group, const QString &key, const QDBusVariant &value);

    const QString key_;
};
