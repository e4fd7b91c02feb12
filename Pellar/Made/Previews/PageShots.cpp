#include "Made/Previews/PageShots.h"

#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Gate.h"
#include "Platform/ThisProgram.h"
#include "Web/OffscreenPage.h"

#include <QBuffer>
#include <QCryptographicHash>
#include <QDirIterator>

using namespace std::chrono_literals;

QString PageShots::name(const QString &path, const QDateTime &changed)
{
    const QByteArray text = (path + '|' + QString::number(changed.toMSecsSinceEpoch() / 1000)).toUtf8();
    return QString::fromLatin1(QCryptographicHash::hash(text, QCryptographicHash::Sha256).first(16).toHex()) + ".png";
}

QString PageShots::name(const QString &page)
{
    const QFileInfo file(page);
    QDateTime newest = file.lastModified();
    if (!newest.isValid())
        return {};
    QDirIterator beside(file.path(), QDir::AllEntries | QDir::NoDotAndDotDot);
    for (int seen = 0; seen < 300 && beside.hasNext(); ++seen) {
        beside.next();
        newest = std::max(newest, beside.fileInfo().lastModified());
    }
    return name(QDir::cleanPath(page), newest);
}

// An agent made the page, and nobody asked for the picture: whatever the page names, it gets nothing but its own folder.
static QImage taken(const QString &page)
{
    const OffscreenPage::Fence fence = OffscreenPage::within(page.section('/', 0, -2), page);
    OffscreenPage view({.size = {1200, 760}, .mayLoad = fence, .mayOpen = [fence](const QUrl &url, bool) { return fence(url); }});
    if (!view.load(QUrl::fromLocalFile(page), 8s))
        return {};
    sleepFor(450ms); // its scripts may still be building it
    return view.picture();
}

QImage PageShots::picture(const QString &page)
{
    static SerialGate gate; // one page at a time
    return gate.run([&]() -> QImage {
        throwIfCancelled();
        const QString name = PageShots::name(page);
        if (name.isEmpty())
            return {};
        const QString folder = ThisProgram::cacheFolder() + "/PageShots", kept = folder + '/' + name;
        if (const QImage picture(kept); !picture.isNull())
            return picture;
        QImage picture;
        try {
            picture = taken(page);
            QByteArray data;
            QBuffer buffer(&data);
            if (!picture.isNull() && picture.save(&buffer, "PNG")) {
                Files::makeFolder(folder);
                Files::write(kept, data);
            }
        } catch (const Failure &) {
            // There is none, or no room to keep it.
        }
        return picture;
    });
}
