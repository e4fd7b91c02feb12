#pragma once

#include "Platform/Failure.h"
#include "Web/OffscreenPage.h"

#include <QRectF>

struct PagePictureError {
    inline static const Failure timedOut{"The page didn't finish loading in time."};
    inline static const Failure notDrawn{"The page couldn't be drawn."};
};

// A page that this program serves, as a picture of all of it with what it takes to judge it. Nothing that the page does leaves its
// own address. Each picture is taken by a new one. Made and used by work that waits.
class PagePicture {
public:
    struct Result {
        QByteArray picture{}; // JPEG, at most 1536 pixels on its longer side
        QString title{};
        int status = 0; // 0 for a page that didn't come over HTTP
        int width = 0; // of the page
        int height = 0;
        QStringList errors{}; // that its scripts raised or logged
        std::optional<QString> returned{}; // by the script that was run in it
        std::optional<QString> scriptProblem{};
    };

    // A still page is drawn as it is when its animations have ended.
    PagePicture(int width, const QUrl &origin, bool still);

    OffscreenPage webView;
    std::chrono::seconds scriptTimeout{15};
    bool toContent = false; // the picture ends where the content does

    // The script is the body of an asynchronous function, run before the picture is taken. The region is in fractions of the page.
    Result take(const QUrl &url, const QString &script, std::optional<QRectF> region, std::chrono::milliseconds timeout);

    // For whoever takes pictures of their own, after setting the size of the view.
    void load(const QUrl &url, std::chrono::milliseconds timeout);

private:
    int contentHeight() const;
};
