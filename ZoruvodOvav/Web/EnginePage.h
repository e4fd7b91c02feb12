#pragma once

#include "Web/OffscreenPage.h"

// What the browser engine does for an off-screen page, all of it on the main thread. The engine is larger than the rest of the program
// together. So it is a library of its own, loaded with the first page: the program starts sooner without it. Pages that need no internet
// live in a process of their own (`PageProcess`), which can do the same: what is added here is added there too.
class EnginePage {
public:
    using World = OffscreenPage::World;

    virtual ~EnginePage() = default;
    // `done` is told why the page couldn't be loaded; an empty text when it could.
    virtual void load(const QUrl &url, const std::function<void(QString trouble)> &done) = 0;
    virtual void status(const std::function<void(int)> &done) = 0;
    virtual void evaluate(const QString &script, World world, const std::function<void(QVariant)> &done) = 0;
    // Ends the process in which the page lives; `done` is called when it has gone. What is loaded next gets a new one.
    virtual void end(const std::function<void(bool)> &done) = 0;
    virtual void resize(QSize size) = 0;
    // The engine's developer tools, which alone can make one page dark.
    virtual void openTools() = 0;
    virtual void picture(const std::function<void(QImage)> &done) = 0;
    virtual void pdf(QSizeF points, const std::function<void(QByteArray)> &done) = 0;
};

// The one function that the library offers.
using MakeEnginePage = EnginePage *(const OffscreenPage::Settings &);
