#include "Web/PageRenderer.h"

#include "Formats/Documents/HTMLText.h"
#include "Web/WebAddress.h"

#include <QRegularExpression>

// By name alone, since the main thread can't wait for a look-up; where a name really leads, the engine itself looks, but not for open
// sockets. A name that begins like a local address often leads to one.
static bool isOutside(const QUrl &url)
{
    static const QRegularExpression local(R"(^$|^(.*\.)?localhost\.?$|\.local\.?$|:|^(127|10|0|192\.168|169\.254)\.|)"
                                          R"(^172\.(1[6-9]|2[0-9]|3[01])\.|^100\.(6[4-9]|[7-9][0-9]|1[01][0-9]|12[0-7])\.)");
    static const QStringList schemes{"http", "https", "wss"};
    return url.scheme() == "data" || url.scheme() == "blob" || (schemes.contains(url.scheme()) && !local.match(url.host()).hasMatch());
}

PageRenderer::PageRenderer(const QString &host) :
    webView({.size = {1280, 1600},
        .mayLoad = isOutside,
        .mayOpen = [host](
                       const QUrl &url, bool isFrame) { return isFrame || url.host().isEmpty() || WebAddress::sameSite(url.host(), host); },
        .needsInternet = true})
{
}

PageRenderer::Page PageRenderer::load(const QUrl &url, std::chrono::milliseconds timeout, std::chrono::milliseconds settle)
{
    if (!webView.load(url, timeout))
        throw PageRendererError::timedOut;
    sleepFor(settle);
    const QString html = webView.evaluate("document.documentElement.outerHTML").toString();
    const QUrl address(webView.evaluate("location.href").toString());
    return {.title = webView.evaluate("document.title").toString(), .text = HTMLText::extract(html, address).text};
}
