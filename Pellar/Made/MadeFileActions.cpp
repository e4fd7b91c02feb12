#include "Made/MadeFileActions.h"

#include "Kit/FileDrags.h"
#include "Kit/Links.h"
#include "Made/PassingFiles.h"
#include "Platform/Descriptor.h"
#include "Platform/Errands.h"
#include "Platform/Failure.h"
#include "Platform/Wording.h"
#include "Shared/FileDialog.h"

#include <QClipboard>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusUnixFileDescriptor>
#include <QGuiApplication>
#include <QImageReader>
#include <QMessageBox>
#include <QMimeData>
#include <QProcess>
#include <fcntl.h>

using namespace std::chrono_literals;

QString MadeAction::help(Value action, MadeFileKind::Value kind)
{
    static const char *const names[]{"the picture", "the video", "the sound", "the file"};
    static const char *const texts[]{"Shows more about %1, and comes back to this place in the chat", "Saves a copy of %1 where you choose",
        "Copies %1, to paste somewhere else", "Sends %1 with " SHARE_WAYS " and the like", "Looks at %1 large", "Shows where %1 is kept"};
    return QString(texts[action]).arg(names[kind]);
}

MadeFileActions::MadeFileActions(QObject *parent) : QObject(parent)
{
    moment_.setSingleShot(true);
    moment_.setInterval(1500ms);
    connect(&moment_, &QTimer::timeout, this, [this] { set_isCopied(false); });
    connect(this, &MadeFileActions::fileChanged, this, &MadeFileActions::forgetTrouble); // it was about another file
}

static Errands &errands()
{
    static Errands &errands = *new Errands; // the program's
    return errands;
}

void MadeFileActions::lend(const std::function<void(const QString &file)> &then)
{
    errands().start([content = content_, name = name_] { return PassingFiles::lent(content, name); },
        [hand = QPointer(this), then](std::future<QString> file) {
            try {
                then(file.get());
            } catch (const Failure &failure) {
                if (!hand)
                    return;
                hand->set_isCopied(false);
                hand->set_trouble(failure.message());
            }
        });
}

void MadeFileActions::copy()
{
    set_trouble({});
    set_isCopied(true);
    if (!moment_.isActive())
        moment_.start();
    lend([](const QString &file) {
        const auto read = [file] {
            QImageReader reader(file);
            reader.setAutoTransform(true);
            return MadeFileKind::of(file) == MadeFileKind::Picture ? reader.read() : QImage();
        };
        errands().start(read, [file](std::future<QImage> picture) {
            auto *data = new QMimeData;
            const QUrl address = QUrl::fromLocalFile(file);
            if (const QImage image = picture.get(); !image.isNull())
                data->setImageData(image);
            data->setUrls({address});
            data->setData("x-special/gnome-copied-files", "copy\n" + address.toEncoded()); // file browsers paste nothing without it
            QGuiApplication::clipboard()->setMimeData(data);
        });
    });
}

void MadeFileActions::saveAs(QQuickItem *view)
{
    static QString folder = QDir::homePath(); // where something was saved last
    set_trouble({});
    const QString name = name_.isEmpty() ? QFileInfo(content_).fileName() : name_;
    QFileDialog *const dialog = FileDialog::over(view, nullptr, "Save As", folder);
    dialog->setAcceptMode(QFileDialog::AcceptSave);
    dialog->setDefaultSuffix(QFileInfo(name).suffix());
    dialog->selectFile(name);
    connect(dialog, &QFileDialog::fileSelected, dialog, [content = content_, hand = QPointer(this)](const QString &file) {
        folder = QFileInfo(file).path();
        save(content, file, hand);
    });
    dialog->open();
}

void MadeFileActions::save(const QString &destination)
{
    set_trouble({});
    save(content_, destination, this);
}

void MadeFileActions::save(const QString &content, const QString &destination, const QPointer<MadeFileActions> &hand)
{
    errands().start([content, destination] { MadeFiles::save(content, destination); },
        [hand](std::future<void> saved) {
            try {
                saved.get();
            } catch (const Failure &failure) {
                const QString trouble = "It couldn't be saved there. " + failure.message();
                if (hand)
                    return hand->set_trouble(trouble);
                auto *box = new QMessageBox(QMessageBox::Warning, "Save As", trouble, QMessageBox::Ok);
                box->setTextFormat(Qt::PlainText);
                box->setAttribute(Qt::WA_DeleteOnClose);
                box->open();
            }
        });
}

void MadeFileActions::open()
{
    lend(Links::openFile);
}

void MadeFileActions::openWith()
{
    lend([](const QString &file) {
        const Descriptor content(::open(QFile::encodeName(file).constData(), O_RDONLY | O_CLOEXEC));
        if (content.number < 0)
            return;
        QDBusMessage message = QDBusMessage::createMethodCall(
            "org.freedesktop.portal.Desktop", "/org/freedesktop/portal/desktop", "org.freedesktop.portal.OpenURI", "OpenFile");
        message << QString() << QVariant::fromValue(QDBusUnixFileDescriptor(content.number)) << QVariantMap{{"ask", true}};
        auto *watcher = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(message));
        connect(watcher, &QDBusPendingCallWatcher::finished, watcher, [watcher, file] {
            if (watcher->isError()) // a desktop that can't ask
                Links::openFile(file);
            watcher->deleteLater();
        });
    });
}

void MadeFileActions::mail()
{
    lend([hand = QPointer(this)](const QString &file) {
        if (!QProcess::startDetached("xdg-email", {"--attach", file}) && hand)
            hand->set_trouble("There's no mail program to send it with.");
    });
}

void MadeFileActions::drag(QQuickItem *view)
{
    lend([view = QPointer(view)](const QString &file) {
        if (view && QGuiApplication::mouseButtons() & Qt::LeftButton)
            FileDrags().begin(file, view);
    });
}

void MadeFileActions::show(const QString &place)
{
    if (!place.isEmpty() && QFileInfo::exists(place))
        Links::show(place);
    else
        lend(Links::show);
}
