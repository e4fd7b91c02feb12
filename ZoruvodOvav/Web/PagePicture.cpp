#include "Web/PagePicture.h"

#include "Formats/Media/ImageMarkup.h"
#include "Platform/Text.h"

#include <cmath>

using namespace std::chrono_literals;

static const char *const errorCapture = R"(window.__harnessErrors = [];
window.addEventListener('error', e => window.__harnessErrors.push(String(e.message) + (e.filename ? ' (' + e.filename.split('/').pop() + ':' + e.lineno + ')' : '')));
window.addEventListener('unhandledrejection', e => window.__harnessErrors.push('Unhandled promise rejection: ' + String(e.reason && e.reason.message || e.reason)));
(() => { const error = console.error; console.error = (...a) => { window.__harnessErrors.push(a.map(String).join(' ')); error.apply(console, a); }; })();)";

static const char *const stilling = R"((() => { const style = document.createElement('style');
  style.textContent = '*, *::before, *::after { animation-duration: 0s !important; animation-delay: 0s !important; transition-duration: 0s !important; transition-delay: 0s !important; scroll-behavior: auto !important; }';
  document.documentElement.appendChild(style); })();)";

static const char *const contentBottom = R"((() => { if (!document.body) return 0; const style = getComputedStyle(document.body);
  const bottoms = Array.from(document.body.querySelectorAll('*')).map(e => e.getBoundingClientRect().bottom + window.scrollY);
  return Math.max(0, ...bottoms) + (parseFloat(style.paddingBottom) || 0) + (parseFloat(style.marginBottom) || 0); })())";

// What is as high as the window stays so when the window takes the whole page: it would hide all that follows. Each part is mended after
// those in it, since most only grow with them, and at once, before there is more to see.
static const char *const keepingHeights =
    R"({ const names = ['font-size', 'margin-top', 'margin-bottom', 'padding-top', 'padding-bottom', 'height'];
  const size = (part, name) => parseFloat(getComputedStyle(part)[name]);
  const parts = Array.from(document.querySelectorAll('*'), part => [part, names.map(name => size(part, name))]).reverse();
  window.addEventListener('resize', () => parts.forEach(([part, old]) => names.forEach((name, at) => {
    if (size(part, name) > old[at] + 0.5)
      for (const same of name == 'height' ? ['min-height', 'height', 'max-height'] : [name])
        part.style?.setProperty(same, old[at] + 'px', 'important'); }))); })";

// "http://127.0.0.1:8420"
static QString originOf(const QUrl &url)
{
    const QString scheme = url.scheme().isEmpty() ? QString("http") : url.scheme();
    const int port = url.port(-1), usual = scheme == "https" ? 443 : 80;
    return scheme + "://" + (url.host().isEmpty() ? QString("localhost") : url.host(QUrl::FullyEncoded)) +
        (port < 0 || port == usual ? QString() : ':' + QString::number(port));
}

static OffscreenPage::Settings settings(int width, const QUrl &address, bool still)
{
    const QString origin = originOf(address);
    return {.size = {std::clamp(width, 320, 2560), 800},
        .mayLoad = [origin](const QUrl &url) { return url.scheme() == "data" || url.scheme() == "blob" || originOf(url) == origin; },
        .mayOpen = [origin](const QUrl &url, bool) { return url.scheme() == "about" || originOf(url) == origin; },
        .scriptAtStart = errorCapture,
        .scriptAtEnd = still ? stilling : "",
        .store = origin};
}

PagePicture::PagePicture(int width, const QUrl &origin, bool still) : webView(settings(width, origin, still)) { }

void PagePicture::load(const QUrl &url, std::chrono::milliseconds timeout)
{
    if (!webView.load(url, timeout))
        throw PagePictureError::timedOut;
    sleepFor(500ms);
}

int PagePicture::contentHeight() const
{
    const auto measured = [this](const char *script) {
        bool isNumber = false;
        const double value = webView.evaluate(script).toDouble(&isNumber);
        return isNumber ? std::optional(int(std::ceil(std::clamp(value, -1.0, 1e6)))) : std::nullopt;
    };
    const int height = std::clamp(
        measured("Math.max(document.documentElement.scrollHeight, document.body ? document.body.scrollHeight : 0)").value_or(800), 200,
        8000);
    const int bottom = toContent ? measured(contentBottom).value_or(0) : 0;
    return bottom > 0 ? std::max(40, std::min(height, bottom)) : height;
}

PagePicture::Result PagePicture::take(
    const QUrl &url, const QString &script, std::optional<QRectF> region, std::chrono::milliseconds timeout)
{
    load(url, timeout);
    OffscreenPage::Answer answer;
    if (!script.trimmed().isEmpty()) {
        if (const std::optional<OffscreenPage::Answer> given = webView.run(script, scriptTimeout)) {
            answer = *given;
        } else {
            answer.problem = QString("The script didn't finish in %1 seconds. If it sent the page to another address (a link, a form "
                                     "posted the plain way), it ended with the page it was in: the picture shows where the page is now.")
                                 .arg(scriptTimeout.count());
            if (webView.isStuck()) {
                answer.problem = QString("The script didn't finish in %1 seconds. It's in a loop that never ends, or the page is.")
                                     .arg(scriptTimeout.count());
                webView.end();
                load(url, timeout);
            }
        }
        sleepFor(700ms);
    }

    const QSize size(webView.size().width(), contentHeight());
    webView.evaluate(keepingHeights);
    webView.resize(size);
    sleepFor(200ms);
    QImage image = webView.picture();
    if (region)
        image = ImageMarkup::cropped(image, *region).value_or(image);
    const std::optional<QByteArray> picture = ImageMarkup::preview(image, 1536);
    if (!picture)
        throw PagePictureError::notDrawn;

    QStringList errors = webView.evaluate("window.__harnessErrors || []").toStringList().mid(0, 20);
    for (QString &error : errors)
        error = Text::first(error, 500);
    return {.picture = *picture,
        .title = webView.evaluate("document.title").toString(),
        .status = webView.status(),
        .width = size.width(),
        .height = size.height(),
        .errors = errors,
        .returned = answer.returned ? std::optional(Text::first(*answer.returned, 4000)) : std::nullopt,
        .scriptProblem = answer.problem};
}
