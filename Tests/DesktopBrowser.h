#pragma once

#include <QDesktopServices>
#include <QUrl>

// Hears which addresses would be opened in the user's browser.
class DesktopBrowser : public QObject {
    Q_OBJECT

public:
    explicit DesktopBrowser(const QString &scheme) : scheme_(scheme)
    {
        qputenv("BROWSER", "true"); // else nothing would open them here
        QDesktopServices::setUrlHandler(scheme, this, "open");
    }
    ~DesktopBrowser() override
    {
        QDesktopServices::unsetUrlHandler(scheme_);
        qunsetenv("BROWSER");
    }
    Q_SLOT void open(const QUrl &address) { opened.append(address.toString()); }

    QStringList opened;

private:
    const QString scheme_;
};
