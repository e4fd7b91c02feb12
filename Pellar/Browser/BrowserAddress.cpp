#include "Browser/BrowserAddress.h"

#include "Platform/Preferences.h"

#include <QStringList>
#include <algorithm>

bool BrowserAddress::isBlank(const QUrl &page)
{
    return page.isEmpty() || (page.scheme() == "about" && page.path() == "blank"); // the engine adds why: "about:blank#blocked"
}

bool BrowserAddress::isWeb(const QUrl &page)
{
    return page.scheme() == "http" || page.scheme() == "https";
}

std::optional<QUrl> BrowserAddress::typed(const QString &text)
{
    const QString words = text.trimmed();
    if (words.isEmpty())
        return {};
    if (const QUrl url(words); url.isValid() && !words.contains(' ') && (isWeb(url) || url.scheme() == "file" || url.scheme() == "about"))
        return url;
    if (isHost(words)) {
        const bool isPlain = words.startsWith("localhost", Qt::CaseInsensitive) || words[0].isNumber();
        if (const QUrl url((isPlain ? "http://" : "https://") + words); url.isValid())
            return url;
    }
    return search(words);
}

QUrl BrowserAddress::search(const QString &text)
{
    const QString host = Preferences::shared().text("browserSearchHost");
    return QUrl::fromEncoded(
        "https://" + (host.isEmpty() ? QByteArray("www.google.com") : host.toUtf8()) + "/search?q=" + QUrl::toPercentEncoding(text));
}

// The first piece that isn't empty, or the whole.
static QString before(QChar sign, const QString &text)
{
    return text.split(sign, Qt::SkipEmptyParts).value(0, text);
}

template <class Is>
static bool areAll(const QString &text, Is is)
{
    const QList<uint> letters = text.toUcs4();
    return std::ranges::all_of(letters, is);
}

static bool isNumber(uint letter)
{
    return QChar::isNumber(letter);
}

bool BrowserAddress::isHost(const QString &text)
{
    if (std::ranges::any_of(text, [](QChar letter) { return letter.isSpace(); }))
        return false;
    const QString host = before(':', before('/', text));
    if (host.compare("localhost", Qt::CaseInsensitive) == 0)
        return true;
    const QStringList labels = host.split('.');
    if (labels.size() < 2 || labels.contains(""))
        return false;
    if (std::ranges::all_of(labels, [](const QString &label) { return areAll(label, isNumber); }))
        return labels.size() == 4;
    return labels.last().size() >= 2 && areAll(labels.last(), [](uint letter) { return QChar::isLetter(letter); }) &&
        std::ranges::all_of(labels, [](const QString &label) {
            return areAll(label, [](uint letter) { return letter == '-' || QChar::isLetter(letter) || isNumber(letter); });
        });
}

QUrl BrowserAddress::usualIcon(const QUrl &page)
{
    if (!isWeb(page) || page.host().isEmpty())
        return {};
    QUrl icon;
    icon.setScheme(page.scheme());
    icon.setHost(page.host());
    icon.setPort(page.port());
    icon.setPath("/favicon.ico");
    return icon;
}

QString BrowserAddress::title(const QString &title, const QUrl &page)
{
    if (!title.isEmpty())
        return title;
    if (isBlank(page))
        return "New Tab";
    const QString host = page.host(QUrl::FullyEncoded);
    return host.isEmpty() ? page.toString(QUrl::FullyEncoded) : host;
}
