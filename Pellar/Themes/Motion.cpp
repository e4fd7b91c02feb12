#include "Themes/Motion.h"

#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>

static constexpr auto portal = "org.freedesktop.portal.Desktop", place = "/org/freedesktop/portal/desktop",
                      settings = "org.freedesktop.portal.Settings", group = "org.gnome.desktop.interface", key = "enable-animations";

Motion::Motion(QDBusConnection bus)
{
    if (!bus.isConnected())
        return;
    QDBusMessage question = QDBusMessage::createMethodCall(portal, place, settings, "Read");
    question << group << key;
    auto *answer = new QDBusPendingCallWatcher(bus.asyncCall(question), this);
    connect(answer, &QDBusPendingCallWatcher::finished, this, [this, answer] {
        const QDBusPendingReply<QDBusVariant> reply = *answer;
        if (reply.isValid())
            hear(group, key, reply.value());
        answer->deleteLater();
    });
    qRegisterMetaType<QDBusVariant>(); // or the slot, found by the names of its types, isn't found
    bus.connect(portal, place, settings, "SettingChanged", this, SLOT(hear(QString, QString, QDBusVariant)));
}

void Motion::hear(const QString &changedGroup, const QString &changedKey, const QDBusVariant &value)
{
    if (changedGroup != group || changedKey != key)
        return;
    QVariant enabled = value.variant();
    if (enabled.canConvert<QDBusVariant>()) // the first answer comes wrapped twice
        enabled = enabled.value<QDBusVariant>().variant();
    set_isReduced(!enabled.toBool());
}
