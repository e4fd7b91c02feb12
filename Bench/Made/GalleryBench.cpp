/*
 * Times opening the gallery until a picture is there, with few and with many pictures in the
 * workspace. studio writes the pictures and an entry in the activity log for each. Every iteration
 * then gets the artifacts and sites, loads the view and handles events until hasPicture finds a
 * loaded one among its items.
 */
#include "Made/Artifacts.h"
#include "Made/Previews/FileLook.h"
#include "Made/Sites.h"
#include "Pairs.h"
#include "Sessions/Saved/ActivityLog.h"
#include "Shared/Workspaces/OfWorkspace.h"
#include "Themes/Surroundings.h"

#include <QDir>
#include <QImage>
#include <QQuickView>
#include <QTemporaryDir>
#include <QTest>
#include <benchmark/benchmark.h>

// A workspace in which so many pictures were made.
static Workspace studio(qint64 count)
{
    static const QTemporaryDir folder;
    const Workspace studio{.handle = QString::number(count), .folder = folder.filePath(QString::number(count))};
    // The folder is named after the count, so each size is made once and found again by a later
    // call.
    if (QDir(studio.folder).exists())
        return studio;
    QDir().mkpath(studio.files());
    QImage picture(640, 480, QImage::Format_RGB32);
    const auto fileOf = [&](int number) { return QString("%1/%2.png").arg(studio.files()).arg(number); };
    for (int number = 0; number < count; ++number) {
        const QString file = fileOf(number);
        picture.fill(QColor::fromHsv(number * 18 % 360, 200, 200));
        // The hue repeats after 20 pictures, as 20 * 18 is 360. Picture 45 would look just like
        // picture 5, so it is copied, which is quicker than encoding it. The first 20 have to be
        // saved before any copy.
        if (number < 20 ? !picture.save(file) : !QFile::copy(fileOf(number % 20), file))
            qFatal("a picture can't be made");
        ActivityLog{studio.folder + "/logs"}.add("tool", "one", {{"tool", "Image"}, {"summary", file}, {"succeeded", true}});
    }
    return studio;
}

static bool hasPicture(const QQuickItem *item)
{
    // The cast gives null for items of another type, and their children are searched in turn.
    const auto *look = qobject_cast<const FileLook *>(item);
    return (look && look->isThere()) || std::ranges::any_of(item->childItems(), hasPicture);
}

// From the press that opens it until it shows the first picture.
static void openTheGallery(benchmark::State &state)
{
    const Workspace workspace = studio(state.range());
    ViewEngine engine;
    for (auto _ : state) {
        // Both are declared before the view, which only gets plain pointers to them, so they are
        // released after it is gone.
        const std::shared_ptr<Artifacts> artifacts = ofWorkspace<Artifacts>(workspace);
        const std::shared_ptr<Sites> sites = ofWorkspace<Sites>(workspace);
        QQuickView view(&engine, nullptr);
        view.setResizeMode(QQuickView::SizeRootObjectToView);
        // These have to be set before the source, because they are applied while the root object
        // is created.
        view.setInitialProperties({{"artifacts", QVariant::fromValue(artifacts.get())}, {"sites", QVariant::fromValue(sites.get())},
            {"shelf", ArtifactShelf::ImagesVideos}});
        view.setSource(QUrl("qrc:/Pellar/Made/ArtifactsView.qml"));
        view.resize(900, 700);
        view.show();
        while (!hasPicture(view.contentItem()))
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        benchmark::DoNotOptimize(view.grabWindow());
    }
}
BENCHMARK(openTheGallery)->Arg(20)->Arg(2000)->Iterations(10)->UseRealTime()->Unit(benchmark::kMillisecond);
static const Pair gallery("Opening the gallery with 2,000 pictures, to one with 20", "openTheGallery/2000", "openTheGallery/20", 1.5);
