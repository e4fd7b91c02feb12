#pragma once

#include "Platform/Errands.h"

#include <QHash>
#include <QSet>
#include <QUrl>

// The icons of sites, as far as tabs have needed them since the program began. An icon is handed out as the address of its picture, which
// holds the whole picture; without one it is empty.
class BrowserIcons {
public:
    static BrowserIcons &shared();

    // The one last found for a page of the same site.
    QString known(const QUrl &page) const { return bySite_.value(page.host()); }
    // Fetches the icon at an address for a page. What couldn't be had once isn't asked for again.
    using Then = std::function<void(const QString &icon)>;
    void find(const QUrl &icon, const QUrl &page, const Then &then);

    // Small enough for a tab; empty when it is no picture.
    static QString drawn(const QByteArray &picture);

private:
    void keep(const QString &icon, const QUrl &page);

    QHash<QUrl, QString> kept_; // by their addresses
    QSet<QUrl> missing_;
    QHash<QString, QString> bySite_;
    Errands errands_;
};
