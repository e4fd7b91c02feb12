#include "Kit/Notices.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCall>
#include <QGuiApplication>

void Notices::show(const QString &title, const QString &body)
{
    QDBusMessage notice = QDBusMessage::createMethodCall(
        "org.freedesktop.Notifications", "/org/freedesktop/Notifications", "org.freedesktop.Notifications", "Notify");
    const QVariantMap hints{{"desktop-entry", QGuiApplication::desktopFileName()}, {"sound-name", "message-new-instant"}};
    notice << QGuiApplication::applicationDisplayName() << 0u << QString() << title << body.toHtmlEscaped() << QStringList() << hints << -1;
    QDBusConnection::sessionBus().asyncCall(notice);
}
