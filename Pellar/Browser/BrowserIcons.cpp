/*
 * Finds a small picture for a site's tab and hands it out as a data address. A request is answered
 * at once from what was kept, or with an empty text for an address that failed before or isn't on
 * the web; otherwise an errand fetches and redraws the picture. Its result is noted by icon
 * address, and under the page's host if a picture was found.
 */
#include "Browser/BrowserIcons.h"

#include "Browser/BrowserAddress.h"
#include "Platform/Trouble.h"
#include "Web/HTTP.h"
#include "Web/WebAddress.h"

#include <QBuffer>
#include <QImageReader>

using namespace std::chrono_literals;

BrowserIcons &BrowserIcons::shared()
{
    static BrowserIcons &icons = *new BrowserIcons; // an answer may still come while the program ends
    return icons;
}

void BrowserIcons::keep(const QString &icon, const QUrl &page)
{
    if (!page.host().isEmpty())
        bySite_[page.host()] = icon;
}

QString BrowserIcons::drawn(const QByteArray &picture)
{
    static constexpr int side = 32; // for a screen of twice the points
    QByteArray bytes = picture;
    QBuffer buffer(&bytes);
    QImageReader reader(&buffer);
    if (reader.format().startsWith("svg")) // a drawing could name files of this computer
        return {};
    QImage best;
    // Stops at the first picture 32 wide. With 16 and 48 in one file, the 16 is held first, then
    // the 48 is read at 32 and replaces it. A count of 0 still gives one try.
    for (int at = 0; at < std::clamp(reader.imageCount(), 1, 20) && best.width() < side; ++at) {
        if (at > 0 && !reader.jumpToImage(at))
            break;
        // 1000 by 10 would shrink to 32 by 0, so each side is kept at 1 or more.
        if (const QSize size = reader.size(); size.width() > side || size.height() > side)
            reader.setScaledSize(size.scaled(side, side, Qt::KeepAspectRatio).expandedTo({1, 1}));
        const QImage image = reader.read();
        if (image.width() > best.width())
            best = image;
    }
    if (best.isNull())
        return {};
    QBuffer png;
    best.save(&png, "PNG");
    return "data:image/png;base64," + QString::fromLatin1(png.data().toBase64());
}

static QString fetched(const QUrl &icon, const QUrl &page)
{
    const bool staysOutside = !WebAddress::isLocal(page.host(QUrl::FullyEncoded));
    const HTTPResponse response = HTTP::session().send({.url = icon,
        .headers = {{"Accept", "image/*"}},
        .silence = 8s,
        .whole = 60s,
        .sizeLimit = 1'000'000,
        .staysOutside = staysOutside});
    return response.status == 200 ? BrowserIcons::drawn(response.body) : QString();
}

void BrowserIcons::find(const QUrl &icon, const QUrl &page, const Then &then)
{
    if (kept_.contains(icon)) {
        // Another site may share this icon, so its host is noted too.
        keep(kept_[icon], page);
        return then(kept_[icon]);
    }
    if (missing_.contains(icon) || !BrowserAddress::isWeb(icon))
        return then({});
    errands_.start([=] { return fetched(icon, page); },
        [=, this](std::future<QString> result) {
            QString found;
            troubleWith([&] { found = result.get(); }); // then the site has none
            // A failed fetch, another status than 200 and an undrawable picture all end here.
            if (found.isEmpty()) {
                missing_.insert(icon);
            } else {
                kept_[icon] = found;
                keep(found, page);
            }
            then(found);
        });
}
