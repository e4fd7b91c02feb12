#pragma once

#include "Platform/Failure.h"
#include "Web/OffscreenPage.h"

struct PageRendererError {
    inline static const Failure timedOut{"The page didn't finish loading in time."};
    inline static const Failure notDrawn{"The page couldn't be drawn as a picture."}; // for whoever draws the view
};

// A page of the internet, read after its scripts have run. It stays on its site, and away from this machine and the local network.
// Each page is read by a new one. Made and used by work that waits.
class PageRenderer {
public:
    // `host` is that of the address to load.
    explicit PageRenderer(const QString &host);

    OffscreenPage webView;

    struct Page {
        QString title;
        QString text;
    };
    // `settle` is given to the page's scripts after it has loaded.
    Page load(const QUrl &url, std::chrono::milliseconds timeout, std::chrono::milliseconds settle);
};
