#include "Creations/Kinds/Finished/FilmedPage.h"

#include "Creations/Services.h"
#include "Formats/Media/VideoClip.h"
#include "Platform/Failure.h"
#include "Platform/Json.h"
#include "Platform/UnfinishedFile.h"
#include "Web/PagePicture.h"

#include <cmath>

using namespace std::chrono_literals;

static constexpr int perSecond = 30;

// Holds everything that moves at one moment, and says how much there is.
static const char *const holding = R"(const all = document.getAnimations();
for (const one of all) { try { one.pause(); one.currentTime = at; } catch (error) {} }
let drawn = 0;
for (const svg of document.querySelectorAll('svg')) {
  if (svg.pauseAnimations) { svg.pauseAnimations(); svg.setCurrentTime(at / 1000); drawn += svg.querySelectorAll('animate, animateTransform, animateMotion, set').length; }
}
return all.length + drawn;)";

namespace {

struct Scene {
    double seconds;
    QSize size;
};

}

static Scene sceneOf(const Json &storyboard)
{
    const double seconds = JsonObject::number(storyboard, "duration").value_or(0);
    if (!(seconds > 0))
        throw Failure("The storyboard needs a “duration” in seconds to record the piece.");
    if (seconds > 120)
        throw Failure("The piece is " + QString::number(std::floor(seconds), 'f', 0) + " seconds long; at most 120 are recorded.");
    const auto side = [&](const char *name, double usual, double least) {
        return int(std::clamp(JsonObject::number(storyboard, name).value_or(usual), least, 3840.0));
    };
    return {seconds, {side("width", 1920, 320), side("height", 1080, 160)}};
}

void FilmedPage::record(const QString &folder, const Json &storyboard, const QString &film, const Creation &creation)
{
    const Scene scene = sceneOf(storyboard);
    const QUrl address = Services::pageOf(folder, creation);
    UnfinishedFile unfinished(film);
    VideoClip::Writer writer(unfinished.path(), scene.size, perSecond);
    PagePicture page(scene.size.width(), address, false);
    page.webView.resize(scene.size);
    page.load(address, 30s);

    int moving = 0;
    const int frames = std::max(1, int(std::lround(scene.seconds * perSecond)));
    for (int frame = 0; frame < frames; ++frame) {
        const QString moment = QString::number(frame * 1000.0 / perSecond, 'f', 3);
        moving = std::max(moving, page.webView.evaluate("(at => {" + QString(holding) + "})(" + moment + ')').toInt());
        const QImage picture = page.webView.picture();
        if (picture.isNull())
            throw PagePictureError::notDrawn;
        writer.add(picture);
    }
    writer.finish();
    if (moving < 1)
        throw Failure("Nothing on the page could be recorded moving. The harness records by setting the time of the page's animations (CSS "
                      "animations and transitions, element.animate(), SVG's own): motion drawn by a script on a timer or a canvas isn't "
                      "seen. Time the piece with CSS delays off its one clock.");
    unfinished.finish();
}
