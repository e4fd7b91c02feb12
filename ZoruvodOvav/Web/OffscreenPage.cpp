#include "Web/OffscreenPage.h"

#include "Platform/Failure.h"
#include "Platform/Files.h"
#include "Platform/Json.h"
#include "Web/EnginePage.h"
#include "Web/PageProcess.h"
#include "Web/SystemAuthorities.h"

#include <QCoreApplication>
#include <QLibrary>
#include <QOpenGLContext>
#include <unistd.h>

using namespace std::chrono_literals;

QT_BEGIN_NAMESPACE
Q_GUI_EXPORT void qt_gl_set_global_share_context(QOpenGLContext *context); // exported, but in none of the toolkit's public headers
QT_END_NAMESPACE

// Loaded once, away from the main thread: it takes a moment.
static MakeEnginePage *engine()
{
    static MakeEnginePage *const make = [] {
        QLibrary library(QCoreApplication::applicationDirPath() + "/EnginePage.so");
        auto *found = reinterpret_cast<MakeEnginePage *>(library.resolve("makeEnginePage"));
        if (!found)
            throw Failure("The browser engine couldn't be loaded: " + library.errorString() + ".");
        SystemAuthorities::handToEngine();
        return found;
    }();
    return make;
}

void OffscreenPage::prepareEngine(bool windowsUseOpenGL)
{
    // It draws on a thread of its own, into a context that the windows share. Where these have none, it only looks whether the object is
    // there: to bring up OpenGL would take a third of the time until the first window shows.
    if (windowsUseOpenGL)
        QCoreApplication::setAttribute(Qt::AA_ShareOpenGLContexts);
    else
        qAddPreRoutine([] { qt_gl_set_global_share_context(new QOpenGLContext); });
    if (geteuid() == 0)
        qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1"); // it refuses to start as root otherwise
    // A page from the internet may name a server there whose address is in fact this machine's or one of its network. The engine keeps
    // the page's scripts and pictures from it, and with these also its frames, forms and workers. Ways that
    // no fence sees are closed too.
    static const QByteArray features = "--enable-features=BlockInsecurePrivateNetworkRequestsForNavigations,PrivateNetworkAccessForWorkers "
                                       "--disable-blink-features=WebTransport --force-webrtc-ip-handling-policy=disable_non_proxied_udp";
    const QByteArray flags = qgetenv("QTWEBENGINE_CHROMIUM_FLAGS");
    if (!flags.contains(features))
        qputenv("QTWEBENGINE_CHROMIUM_FLAGS", (flags + ' ' + features).trimmed());
}

OffscreenPage::Fence OffscreenPage::within(const QString &folder, const QString &file)
{
    return [folder = Files::resolved(folder) + '/', file = Files::resolved(file)](const QUrl &url) {
        if (!url.isLocalFile())
            return url.scheme() == "data" || url.scheme() == "blob";
        const QString path = Files::resolved(url.toLocalFile());
        return path == file || path.startsWith(folder);
    };
}

OffscreenPage::OffscreenPage(const Settings &settings) : world_(settings.runsScripts ? World::Page : World::Own), size_(settings.size)
{
    const std::function make = settings.needsInternet ? std::function<MakeEnginePage>(engine()) : PageProcess::started();
    page_ = MainThread::get([settings, make] {
        return std::shared_ptr<EnginePage>(make(settings), [](EnginePage *page) {
            if (MainThread::isHere())
                delete page;
            else
                MainThread::later([page] { delete page; });
        });
    });
}

// Asks on the main thread and waits for the answer, or nothing when the time is up.
template <class Result>
std::optional<Result> OffscreenPage::ask(std::function<void(EnginePage &, std::function<void(Result)>)> question,
    std::optional<BootClock::time_point> limit, const std::shared_ptr<Channel<Result>> &answer) const
{
    MainThread::later([page = page_, answer, question = std::move(question)] {
        question(*page, [answer](Result result) { answer->send(std::move(result)); });
    });
    return answer->receive(limit);
}

bool OffscreenPage::load(const QUrl &url, std::chrono::milliseconds limit)
{
    const std::optional<QString> trouble =
        ask<QString>([url](EnginePage &page, auto answer) { page.load(url, answer); }, BootClock::now() + limit);
    if (!trouble)
        return false;
    if (!trouble->isEmpty())
        throw Failure("The page couldn't be loaded (" + *trouble + ").");
    return true;
}

int OffscreenPage::status() const
{
    return ask<int>([](EnginePage &page, auto answer) { page.status(answer); }, BootClock::now() + 15s).value_or(0);
}

std::optional<QVariant> OffscreenPage::evaluate(const QString &script, World world, BootClock::time_point limit) const
{
    return ask<QVariant>([script, world](EnginePage &page, auto answer) { page.evaluate(script, world, answer); }, limit);
}

// The engine loses an answer that comes while the page is being sent to another address, also where that is refused.
static BootClock::time_point soon(BootClock::time_point limit)
{
    return std::min(limit, BootClock::now() + 2s);
}

std::optional<QVariant> OffscreenPage::look(const QString &expression, World world, BootClock::time_point limit) const
{
    const auto question = [expression, world](EnginePage &page, auto answer) { page.evaluate(expression, world, answer); };
    const auto answer = std::make_shared<Channel<QVariant>>(); // to any of the times: a large page may need longer for it
    std::optional<QVariant> value;
    while (!value && BootClock::now() < limit)
        value = ask<QVariant>(question, soon(limit), answer);
    return value;
}

QVariant OffscreenPage::evaluate(const QString &expression) const
{
    const std::optional<QVariant> value = look(expression, world_, BootClock::now() + 15s);
    if (!value)
        throw Failure("The page is busy and doesn't answer.");
    return *value;
}

bool OffscreenPage::becomesTrue(const QString &condition, World world, BootClock::time_point limit) const
{
    while (const std::optional<QVariant> value = look(condition, world, limit)) {
        if (value->toBool())
            return true;
        sleepFor(5ms);
    }
    return false;
}

static QString quoted(const QString &text)
{
    return QString::fromUtf8(JsonText::ordered(text));
}

// The engine doesn't wait for a promise, nor does it say what was thrown. So the answer is left in the page and asked for.
std::optional<OffscreenPage::Answer> OffscreenPage::run(const QString &script, std::chrono::milliseconds limit) const
{
    const auto end = BootClock::now() + limit;
    // Read once where the page doesn't notice: it would take a script that can't be read for an error of its own.
    const std::optional<QVariant> misread =
        look("try { new (async () => {}).constructor(" + quoted(script) + "); } catch (error) { String(error); }", World::Own, end);
    if (misread && misread->typeId() == QMetaType::QString)
        return Answer{.returned = {}, .problem = misread->toString()};

    const QString start =
        "{ const answer = window.__harnessAnswer = {};\n"
        "const text = value => { try { return JSON.stringify(value) ?? String(value); } catch { return String(value); } };\n"
        "(async () => {\n" +
        script +
        "\n})().then(value => { answer.returned = value == null || typeof value == 'string' ? value : text(value); },\n"
        "error => { answer.problem = String(error); }).then(() => { answer.isThere = true; }); }";
    evaluate(start, World::Page, soon(end)); // what came of it is asked for by itself
    if (!becomesTrue("window.__harnessAnswer?.isThere", World::Page, end))
        return {};
    const Json answer = JsonText::read(evaluate("JSON.stringify(window.__harnessAnswer)").toString().toUtf8()).value_or(Json());
    return Answer{JsonObject::text(answer, "returned"), JsonObject::text(answer, "problem")};
}

bool OffscreenPage::isStuck() const
{
    return !look("true", World::Own, BootClock::now() + 5s);
}

void OffscreenPage::end()
{
    ask<bool>([](EnginePage &page, auto answer) { page.end(answer); }, BootClock::now() + 15s);
}

void OffscreenPage::resize(QSize size)
{
    size_ = size;
    MainThread::get([page = page_, size] { page->resize(size); });
    if (isDark_)
        sleepFor(1200ms); // for a second, the tools write the new size over the page
}

void OffscreenPage::setDark()
{
    load(QUrl("about:blank"), 15s); // the tools need a page
    MainThread::get([page = page_] { page->openTools(); });
    // What a person would click. The setting is there only after the tools have started.
    const QString choose = "import('devtools://devtools/bundled/core/common/common.js').then(common => "
                           "common.Settings.moduleSetting('emulatedCSSMediaFeaturePrefersColorScheme').set('dark')).catch(() => {})";
    const auto end = BootClock::now() + 15s;
    while (evaluate(choose, World::Tools, end)) {
        sleepFor(50ms);
        isDark_ = evaluate("matchMedia('(prefers-color-scheme: dark)').matches", World::Own, end).value_or(false).toBool();
        if (isDark_)
            return;
    }
    throw Failure("The page couldn't be made dark.");
}

// The engine draws ahead of the view, by a few frames at most. So the frame that is wanted is there once it has had to draw some more,
// for changes that nobody can see.
QImage OffscreenPage::picture() const
{
    const auto end = BootClock::now() + 15s;
    const bool isDrawn =
        evaluate("{ const isSVG = document.documentElement.namespaceURI == 'http://www.w3.org/2000/svg';\n"
                 "const mark = document.createElementNS(isSVG ? 'http://www.w3.org/2000/svg' : "
                 "'http://www.w3.org/1999/xhtml', isSVG ? 'rect' : 'div');\n"
                 "mark.style = 'all: initial; position: fixed; left: 0; top: 0; width: 9px; height: 9px; pointer-events: none;';\n"
                 "document.documentElement.append(mark);\n"
                 "let frames = 8;\n"
                 "const draw = () => { mark.style.background = mark.style.fill = `rgb(0 0 0 / 0.00${frames})`;\n"
                 "if (--frames) requestAnimationFrame(draw); else { mark.remove(); window.isDrawn = true; } };\n"
                 "window.isDrawn = false; draw(); }",
            World::Own, end) &&
        becomesTrue("window.isDrawn", World::Own, end);
    if (!isDrawn)
        return {};
    return ask<QImage>([](EnginePage &page, auto answer) { page.picture(answer); }, end).value_or(QImage());
}

QByteArray OffscreenPage::pdf(QSizeF points) const
{
    const std::optional<QByteArray> pdf =
        ask<QByteArray>([points](EnginePage &page, auto answer) { page.pdf(points, answer); }, BootClock::now() + 30s);
    if (!pdf || pdf->isEmpty())
        throw Failure("The page couldn't be printed.");
    return *pdf;
}
