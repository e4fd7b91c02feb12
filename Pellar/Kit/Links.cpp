#include "Kit/Links.h"

#include "Platform/Programs/Opening.h"

#include <QDBusConnection>
#include <QDBusPendingCallWatcher>
#include <QDesktopServices>
#include <QFileInfo>

void Links::open(const QString &link)
{
    const QUrl address(link);
    if (QStringList{"http", "https", "mailto"}.contains(address.scheme()))
        QDesktopServices::openUrl(address);
    else if (address.isLocalFile() || (address.scheme().isEmpty() && address.path().startsWith('/')))
        show(address.path());
}

void Links::openFile(const QString &file)
{
    if (Opening::runs(file))
        show(file);
    else if (QFileInfo::exists(file))
        QDesktopServices::openUrl(QUrl::fromLocalFile(file));
}

void Links::show(const QString &file)
{
    if (!QFileInfo::exists(file))
        return;
    QDBusMessage message = QDBusMessage::createMethodCall(
        "org.freedesktop.FileManager1", "/org/freedesktop/FileManager1", "org.freedesktop.FileManager1", "ShowItems");
    message << QStringList{QUrl::fromLocalFile(file).toString(QUrl::FullyEncoded)} << QString();
    auto *watcher = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(message));
    QObject::connect(watcher, &QDBusPendingCallWatcher::finished, watcher, [watcher, file] {
        if (watcher->isError()) // no file browser that can point at a file
            QDesktopServices::openUrl(QUrl::fromLocalFile(QFileInfo(file).path()));
        watcher->deleteLater();
    });
}
