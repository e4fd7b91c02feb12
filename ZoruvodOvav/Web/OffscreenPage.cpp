#include "Web/OffscreenPage.h"

#include "Platform/Failure.h"
#include "Platform/Json.h"

#include <QCoreApplication>
#include <QQuickWidget>
#include <QWebEngineLoadingInfo>
#include <QWebEnginePage>
#include <QWebEngineProfile>
#include <QWebEngineScript>
#include <QWebEngineScriptCollection>
#include <QWebEngineSettings>
#include <QWebEngineUrlRequestInterceptor>
#include <QWebEngineView>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

// Sees every request, those of workers and sockets too.
class Fence : public QWebEngineUrlRequestInterceptor {
public:
    Fence(std::function<bool(const QUrl &)> mayLoad, QObject *parent) :
        QWebEngineUrlRequestInterceptor(parent), mayLoad_(std::move(mayLoad))
    {
    }
    void interceptRequest(QWebEngineUrlRequestInfo &request) override { request.block(!mayLoad_(request.requestUrl())); }

private:
    const std::function<bool(const QUrl &)> mayLoad_;
};

// Nobody is there to answer what a page asks.
class SilentPage : public QWebEnginePage {
public:
    SilentPage(QWebEngineProfile *profile, std::function<bool(const QUrl &, bool)> mayOpen) :
        QWebEnginePage(profile), mayOpen_(std::move(mayOpen))
    {
    }

protected:
    bool acceptNavigationRequest(const QUrl &url, NavigationType, bool isMainFrame) override { return mayOpen_(url, !isMainFrame); }
    void javaScriptAlert(const QUrl &, const QString &) override { }
    bool javaScriptConfirm(const QUrl &, const QString &) override { return false; }
    bool javaScriptPrompt(const QUrl &, const QString &, const QString &, QString *) override { return false; }
    void javaScriptConsoleMessage(JavaScriptConsoleMessageLevel, const QString &, int, const QString &) override { }
    QStringList chooseFiles(FileSelectionMode, const QStringList &, const QStringList &) override { return {}; }

private:
    const std::function<bool(const QUrl &, bool)> mayOpen_;
};

}

static std::unique_ptr<QWebEngineProfile> makeProfile(const OffscreenPage::Settings &settings)
{
    auto profile = std::make_unique<QWebEngineProfile>(); // without a name it writes nothing to the disk
    profile->setHttpCacheType(QWebEngineProfile::NoCache);
    profile->setUrlRequestInterceptor(new Fence(settings.mayLoad, profile.get()));
    return profile;
}

static std::shared_ptr<QWebEngineProfile> profileOf(const OffscreenPage::Settings &settings)
{
    if (settings.store.isEmpty())
        return makeProfile(settings);
    static QHash<QString, std::shared_ptr<QWebEngineProfile>> stores;
    std::shared_ptr<QWebEngineProfile> &store = stores[settings.store];
    if (!store) {
        if (stores.size() == 1)
            qAddPostRoutine([] { stores.clear(); }); // the engine ends with the application
        store = makeProfile(settings);
    }
    return store;
}

static bool hasHTTPStatus(const QWebEngineLoadingInfo &info)
{
    return info.errorDomain() == QWebEngineLoadingInfo::HttpStatusCodeDomain;
}

// All of this lives on the main thread.
struct OffscreenPage::View {
    explicit View(const Settings &settings) : profile(profileOf(settings)), page(profile.get(), settings.mayOpen)
    {
        QWebEngineSettings *engine = page.settings();
        engine->setAttribute(QWebEngineSettings::JavascriptEnabled, settings.runsScripts);
        engine->setAttribute(QWebEngineSettings::ErrorPageEnabled, false);
        engine->setAttribute(QWebEngineSettings::AutoLoadIconsForPage, false);
        engine->setAttribute(QWebEngineSettings::ShowScrollBars, false);
        page.setAudioMuted(true);
        insert(settings.scriptAtStart, QWebEngineScript::DocumentCreation);
        insert(settings.scriptAtEnd, QWebEngineScript::DocumentReady);
        QObject::connect(&page, &QWebEnginePage::loadingChanged, &page, [this](const QWebEngineLoadingInfo &info) {
            if (info.status() == QWebEngineLoadingInfo::LoadStartedStatus)
                return;
            if (hasHTTPStatus(info) && info.url().scheme().startsWith("http"))
                status = info.errorCode();
            if (loaded)
                std::exchange(loaded, {})(info);
        });

        view.setAttribute(Qt::WA_DontShowOnScreen);
        view.setAttribute(Qt::WA_QuitOnClose, false);
        view.setPage(&page);
        view.resize(settings.size);
        view.show();
    }

    void insert(const QString &source, QWebEngineScript::InjectionPoint point)
    {
        QWebEngineScript script;
        script.setSourceCode(source);
        script.setInjectionPoint(point);
        script.setWorldId(QWebEngineScript::MainWorld);
        page.scripts().insert(script);
    }

    std::function<void(const QWebEngineLoadingInfo &)> loaded; // who waits for the page
    int status = 0;
    const std::shared_ptr<QWebEngineProfile> profile;
    SilentPage page;
    std::unique_ptr<SilentPage> tools; // the engine's developer tools, which alone can make one page dark
    QWebEngineView view;
};

void OffscreenPage::prepareEngine()
{
    if (geteuid() == 0)
        qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1"); // it refuses to start as root otherwise
    // A page from the internet may name a server there whose address is in fact this machine's or one of its network. The engine keeps
    // the page's scripts and pictures from it, and with these also its frames, forms and workers.
    static const QByteArray features = "--enable-features=BlockInsecurePrivateNetworkRequestsForNavigations,PrivateNetworkAccessForWorkers";
    const QByteArray flags = qgetenv("QTWEBENGINE_CHROMIUM_FLAGS");
    if (!flags.contains(features))
        qputenv("QTWEBENGINE_CHROMIUM_FLAGS", (flags + ' ' + features).trimmed());
}

OffscreenPage::OffscreenPage(const Settings &settings) : world_(settings.runsScripts ? World::Page : World::Own), size_(settings.size)
{
    view_ = MainThread::get([settings] {
        return std::shared_ptr<View>(new View(settings), [](View *view) {
            if (MainThread::isHere())
                delete view;
            else
                MainThread::later([view] { delete view; });
        });
    });
}

// Asks on the main thread and waits for the answer, or nothing when the time is up.
template <class Result>
std::optional<Result> OffscreenPage::ask(
    std::function<void(View &, std::function<void(Result)>)> question, std::optional<BootClock::time_point> limit) const
{
    const auto answer = std::make_shared<Channel<Result>>();
    MainThread::later([view = view_, answer, question = std::move(question)] {
        question(*view, [answer](Result result) { answer->send(std::move(result)); });
    });
    return answer->receive(limit);
}

bool OffscreenPage::load(const QUrl &url, std::chrono::milliseconds limit)
{
    const std::optional<QWebEngineLoadingInfo> info = ask<QWebEngineLoadingInfo>(
        [url](View &view, auto answer) {
            view.loaded = answer;
            view.page.load(url);
        },
        BootClock::now() + limit);
    if (!info)
        return false;
    if (info->status() != QWebEngineLoadingInfo::LoadSucceededStatus && !hasHTTPStatus(*info))
        throw Failure("The page couldn't be loaded (" + info->errorString().remove("net::") + ").");
    return true;
}

int OffscreenPage::status() const
{
    return MainThread::get([view = view_] { return view->status; });
}

std::optional<QVariant> OffscreenPage::evaluate(const QString &script, World world, BootClock::time_point limit) const
{
    return ask<QVariant>(
        [script, world](View &view, auto answer) {
            QWebEnginePage &page = world == World::Tools ? *view.tools : view.page;
            page.runJavaScript(script, world == World::Own ? QWebEngineScript::ApplicationWorld : QWebEngineScript::MainWorld, answer);
        },
        limit);
}

QVariant OffscreenPage::evaluate(const QString &expression) const
{
    const std::optional<QVariant> value = evaluate(expression, world_, BootClock::now() + 15s);
    if (!value)
        throw Failure("The page is busy and doesn't answer.");
    return *value;
}

bool OffscreenPage::becomesTrue(const QString &condition, World world, BootClock::time_point limit) const
{
    while (const std::optional<QVariant> value = evaluate(condition, world, limit)) {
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
        evaluate("try { new (async () => {}).constructor(" + quoted(script) + "); } catch (error) { String(error); }", World::Own, end);
    if (misread && misread->typeId() == QMetaType::QString)
        return Answer{.returned = {}, .problem = misread->toString()};

    const QString start =
        "{ const answer = window.__harnessAnswer = {};\n"
        "const text = value => { try { return JSON.stringify(value) ?? String(value); } catch { return String(value); } };\n"
        "(async () => {\n" +
        script +
        "\n})().then(value => { answer.returned = value == null || typeof value == 'string' ? value : text(value); },\n"
        "error => { answer.problem = String(error); }).then(() => { answer.isThere = true; }); }";
    if (!evaluate(start, World::Page, end) || !becomesTrue("window.__harnessAnswer?.isThere", World::Page, end))
        return {};
    const Json answer = JsonText::read(evaluate("JSON.stringify(window.__harnessAnswer)").toString().toUtf8()).value_or(Json());
    return Answer{JsonObject::text(answer, "returned"), JsonObject::text(answer, "problem")};
}

void OffscreenPage::resize(QSize size)
{
    size_ = size;
    MainThread::get([view = view_, size] { view->view.resize(size); });
}

void OffscreenPage::setDark()
{
    load(QUrl("about:blank"), 15s); // the tools need a page
    MainThread::get([view = view_] {
        view->tools = std::make_unique<SilentPage>(QWebEngineProfile::defaultProfile(), [](const QUrl &, bool) { return true; });
        view->page.setDevToolsPage(view->tools.get());
    });
    // What a person would click. The setting is there only after the tools have started.
    const QString choose = "import('devtools://devtools/bundled/core/common/common.js').then(common => "
                           "common.Settings.moduleSetting('emulatedCSSMediaFeaturePrefersColorScheme').set('dark')).catch(() => {})";
    const auto end = BootClock::now() + 15s;
    while (evaluate(choose, World::Tools, end)) {
        sleepFor(50ms);
        if (evaluate("matchMedia('(prefers-color-scheme: dark)').matches", World::Own, end).value_or(false).toBool())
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
    return MainThread::get([view = view_] {
        const QImage picture = view->view.findChild<QQuickWidget *>()->grabFramebuffer();
        return picture.size() == view->view.size() ? picture
                                                   : picture.scaled(view->view.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    });
}
