#include "Kit/Links.h"

#include "Platform/Errands.h"
#include "Platform/Programs/Opening.h"

#include <QDBusConnection>
#include <QDBusPendingCallWatcher>
#include <QDesktopServices>
#include <QFileInfo>
#include <QMessageBox>

// The desktop says that all went well even when it has nothing to open it with.
static void openAddress(const QUrl &address)
{
    static Errands &errands = *new Errands; // one may be under way to the very end
    QDesktopServices::openUrl(address);
    errands.start([address] { return Opening::trouble(address); },
        [address](std::future<QString> found) {
            const QString trouble = found.get();
            if (trouble.isEmpty())
                return;
            const QString name = address.isLocalFile() ? QFileInfo(address.toLocalFile()).fileName() : address.toDisplayString();
            auto *box = new QMessageBox(QMessageBox::Warning, "Open", trouble + "\n\n" + name, QMessageBox::Ok);
            box->setTextFormat(Qt::PlainText);
            box->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard); // to open it elsewhere
            box->setAttribute(Qt::WA_DeleteOnClose);
            box->open();
        });
}

void Links::open(const QString &link)
{
    const QUrl address(link);
    if (QStringList{"http", "https", "mailto"}.contains(address.scheme()))
        openAddress(address);
    else if (address.isLocalFile() || (address.scheme().isEmpty() && address.path().startsWith('/')))
        show(address.path());
}

void Links::openFile(const QString &file)
{
    if (Opening::runs(file))
        show(file);
    else if (QFileInfo::exists(file))
        openAddress(QUrl::fromLocalFile(file));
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
            openAddress(QUrl::fromLocalFile(QFileInfo(file).path()));
        watcher->deleteLater();
    });
}
