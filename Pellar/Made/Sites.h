#pragma once

#include "Creations/Services.h"
#include "Platform/Errands.h"
#include "Platform/Observed.h"
#include "Platform/Rows.h"
#include "Records/Workspace.h"

#include <QtQml/qqmlregistration.h>

// A creation that can be looked at in a browser.
struct Site {
    Q_GADGET
    FIELD(QString, id) // the creation's folder: the same as its Artifact's
    FIELD(Creation, creation)
    FIELD(QString, kind) // "Website", "Web App", "Game"
    FIELD(bool, isProgram) // else its files are shown as they are
    FIELD(QString, project) // the name of the one that it lies in, or empty
    OPTIONAL_FIELD(Service, service) // what serves it now
    FIELD(bool, isStarting) // which can take minutes
    FIELD(QString, trouble) // why it couldn't be started last
    Q_PROPERTY(bool isRunning READ isRunning)
    Q_PROPERTY(QString address READ address)
    Q_PROPERTY(QString place READ place)
public:
    bool isRunning() const { return service.has_value(); }
    QString address() const; // "http://localhost:8520/", or empty
    QString place() const; // for people: "localhost:8520", "192.168.1.5:8420 · on the network", or empty
    bool operator==(const Site &) const = default;
};

// What this computer serves: the sites of one workspace, and all else that runs. It looks only when it is asked to.
class Sites : public QObject, public std::enable_shared_from_this<Sites> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made for a workspace")
    OBSERVED(QList<Site>, sites) // the newest first
    OBSERVED(bool, isRead)
    OBSERVED(int, serversRunning) // of all workspaces
    OBSERVED(QList<Service>, others) // that run and serve none of the sites
    OBSERVED(bool, servesMore) // one of the others shows something of this workspace, such as an animation
    Q_PROPERTY(QAbstractItemModel *rows READ rows CONSTANT) // the same sites, for lists
    Q_PROPERTY(QAbstractItemModel *otherRows READ otherRows CONSTANT)

public:
    explicit Sites(const Workspace &workspace) : workspace_(workspace) { }

    QAbstractItemModel *rows() { return &rows_; }
    QAbstractItemModel *otherRows() { return &otherRows_; }

    Q_INVOKABLE void refresh();
    // What runs now. Reads no files: views may call it every few seconds.
    Q_INVOKABLE void noteRunning() { show(sites()); }

    // A site goes by its ID. Undefined when there is none.
    Q_INVOKABLE QVariant site(const QString &id) const;
    Q_INVOKABLE void start(const QString &id)
    {
        start(id, [] {});
    }
    Q_INVOKABLE void stop(const QString &id);
    Q_INVOKABLE void stopOther(const Service &service);
    // Opens it in the user's browser, and starts it first where it doesn't run.
    Q_INVOKABLE void browse(const QString &id);
    // Opens what a link leads to. Agents tell the addresses of sites, which the next run of the program has to serve again.
    Q_INVOKABLE void follow(const QString &link);
    // Both in the form of a site's.
    Q_INVOKABLE static QString address(const Service &service);
    Q_INVOKABLE static QString place(const Service &service);

    // Those of the current workspace. Reads files: never on the main thread.
    static QList<Site> gather();

private:
    std::optional<Site> find(const QString &id) const;
    void show(QList<Site> sites);
    void start(const QString &id, const std::function<void()> &then);

    const Workspace workspace_;
    QSet<QString> starting_; // by the sites' IDs, as is what follows
    QMap<QString, QString> trouble_;
    Rows<Site, &Site::id> rows_;
    Rows<Service, &Service::address> otherRows_;
    Errand refresh_; // the latest; earlier ones are let go
    Errands errands_;
};
