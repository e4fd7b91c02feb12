#pragma once

#include "Platform/MainThread.h"

#include <QImage>
#include <QUrl>
#include <QVariant>

class EnginePage;

// A web page that nobody sees, behind a fence of its own. The browser engine lives on the main thread; a page is made and used by
// work that waits, never there. Every wait ends with `Cancelled` when the work is stopped.
class OffscreenPage {
public:
    using Fence = std::function<bool(const QUrl &)>;
    // For a local file that shows others of a folder, and gets nothing else.
    static Fence within(const QString &folder, const QString &file);

    struct Settings {
        QSize size{};
        // Whether the page, its frames, scripts and workers may ask for an address. Asked on the main thread.
        Fence mayLoad{};
        // Whether the page, or a frame in it, may go there.
        std::function<bool(const QUrl &, bool isFrame)> mayOpen{};
        bool runsScripts = true; // the page's own
        QString scriptAtStart{}, scriptAtEnd{}; // run in every page that is loaded
        // Pages of the same store share cookies and what else they keep, until the program ends. They have one fence too: that of the
        // first. Without a name the page keeps to itself.
        QString store{};
        // Only then does the engine look up names: a page could write what it has read into one, past every fence.
        bool needsInternet = false;
    };
    explicit OffscreenPage(const Settings &settings);

    // Sets the engine up for this program; before the application object is made.
    static void prepareEngine(bool windowsUseOpenGL = true);

    // False when the time is up before the page has loaded. Fails when it can't be loaded; a page that comes with an HTTP error is one.
    bool load(const QUrl &url, std::chrono::milliseconds limit);
    // Of the last page that it went to, by itself too; 0 when none came over HTTP.
    int status() const;

    // The value of an expression; invalid when it fails. It works in a page whose own scripts don't run, too.
    QVariant evaluate(const QString &expression) const;

    struct Answer {
        std::optional<QString> returned; // a text as it is, anything else as JSON
        std::optional<QString> problem; // what the script threw
    };
    // Runs the text as the body of an asynchronous function in the page. Nothing when the time is up first.
    std::optional<Answer> run(const QString &script, std::chrono::milliseconds limit) const;

    // Whether a script keeps the page so busy that it answers nothing. Only `end` frees it; then it has to be loaded again.
    bool isStuck() const;
    void end();

    QSize size() const { return size_; }
    void resize(QSize size); // takes a moment when the page is dark

    // From now on the page finds the computer set to dark.
    void setDark();

    // What the page shows, with all that was changed before. A pixel for each of the page's own; null when it can't be drawn.
    QImage picture() const;
    // The page as it would be printed, on paper of this size without margins. Fails when it can't be.
    QByteArray pdf(QSizeF points) const;

    enum class World { Page, Own, Tools }; // in our own, scripts run even when the page's may not

private:
    template <class Result>
    std::optional<Result> ask(std::function<void(EnginePage &, std::function<void(Result)>)> question,
        std::optional<BootClock::time_point> limit,
        const std::shared_ptr<Channel<Result>> &answer = std::make_shared<Channel<Result>>()) const;
    std::optional<QVariant> evaluate(const QString &script, World world, BootClock::time_point limit) const;
    // For what may as well run twice: it is asked again when the answer got lost.
    std::optional<QVariant> look(const QString &expression, World world, BootClock::time_point limit) const;
    bool becomesTrue(const QString &condition, World world, BootClock::time_point limit) const;

    std::shared_ptr<EnginePage> page_;
    const World world_;
    QSize size_;
    bool isDark_ = false;
};
