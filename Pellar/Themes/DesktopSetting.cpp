/*
 * Asks the desktop portal over D-Bus for one setting and listens for its changes; both ways end in
 * hear(), which filters, unwraps and emits told(). The question is asynchronous, so whoever makes
 * the object has time to connect to told().
 */
#include "Themes/DesktopSetting.h"

#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>

static constexpr auto portal = "org.freedesktop.portal.Desktop", place = "/org/freedesktop/portal/desktop",
                      settings = "org.freedesktop.portal.Settings", group = "org.gnome.desktop.interface";

DesktopSetting::DesktopSetting(QDBusConnection bus, const QString &key, QObject *parent) : QObject(parent), key_(key)
{
    // Without a connection nothing is asked and told() doesn't come, so the listener stays with
    // its own default.
    if (!bus.isConnected())
        return;
    QDBusMessage question = QDBusMessage::createMethodCall(portal, place, settings, "Read");
    question << group << key;
    auto *answer = new QDBusPendingCallWatcher(bus.asyncCall(question), this);
    connect(answer, &QDBusPendingCallWatcher::finished, this, [this, answer] {
        const QDBusPendingReply<QDBusVariant> reply = *answer;
        // An error, such as an unknown key, passes in silence.
        if (reply.isValid())
            hear(group, key_, reply.value());
        answer->deleteLater();
    });
    qRegisterMetaType<QDBusVariant>(); // or the slot, found by the names of its types, isn't found
    bus.connect(portal, place, settings, "SettingChanged", this, SLOT(hear(QString, QString, QDBusVariant)));
}

void DesktopSetting::hear(const QString &changedGroup, const QString &changedKey, const QDBusVariant &value)
{
    // The signal comes for other settings too.
    if (changedGroup != group || changedKey != key_)
        return;
    QVariant isOn = value.variant();
    if (isOn.canConvert<QDBusVariant>()) // the first answer comes wrapped twice
        isOn = isOn.value<QDBusVariant>().variant();
    emit told(isOn.toBool());
}
