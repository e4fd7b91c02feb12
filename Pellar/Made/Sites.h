#pragma once

#include "Platform/Errands.h"
#include "Platform/Observed.h"
#include "Records/Workspace.h"
#include "Sessions/Services.h"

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
    FIELD(bool, isStarting)
    FIELD(QString, trouble) // why it couldn't be started last
    Q_PROPERTY(bool isRunning READ isRunning)
    Q_PROPERTY(QString address READ address)
    Q_PROPERTY(QString shortAddress READ shortAddress)
public:
    bool isRunning() const { return service.has_value(); }
    QString address() const; // "http://localhost:8520/", or empty
    QString shortAddress() const; // "localhost:8520", or empty
    bool operator==(const Site &) const = default;
};

// What this computer serves: the sites of one workspace, and all else that runs.
class Sites : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made for a workspace")
    OBSERVED(QList<Site>, sites) // the newest first
    OBSERVED(bool, isRead)
    OBSERVED(int, serversRunning) // of all workspaces
    OBSERVED(QList<Service>, others) // that run and serve none of the sites

public:
    explicit Sites(const Workspace &workspace) : workspace_(workspace) { }

    Q_INVOKABLE void refresh();
    // What runs now. Reads no files: views may call it every few seconds.
    Q_INVOKABLE void noteRunning();

    // A site goes by its ID. Undefined when there is none.
    Q_INVOKABLE QVariant site(const QString &id) const;
    Q_INVOKABLE void start(const QString &id);
    Q_INVOKABLE void stop(const QString &id);
    Q_INVOKABLE void stopOther(const Service &service);
    // Opens it in the user's browser, and starts it first where it doesn't run.
    Q_INVOKABLE void browse(const QString &id);
    Q_INVOKABLE static QString address(const Service &service); // as a site's

private:
    const Workspace workspace_;
    Errand refresh_;
    Errands errands_;
};
