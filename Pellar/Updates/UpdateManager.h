#pragma once

#include "PellarUpdater/UpdateStateDirectory.h"
#include "Platform/Observed.h"
#include "Platform/Task.h"

#include <QQmlEngine>
#include <QTimer>

// Looks for new builds of the program, downloads and checks them, and hands the last one over to the installer when the user says so.
class UpdateManager : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    enum class Activity { Idle, Checking, Downloading, Verifying, Installing };
    Q_ENUM(Activity)

private:
    OBSERVED(QString, status) // what it is doing, or has found
    OPTIONAL_OBSERVED(QString, latestVersion) // the newest that was published, "2.3 (230)"
    OPTIONAL_OBSERVED(QDateTime, lastCheck)
    OBSERVED(QString, lastResult)
    OBSERVED(QString, errorMessage) // empty while nothing has failed
    OBSERVED(bool, isBusy)
    OBSERVED(bool, hasStagedUpdate) // a checked build waits to be installed
    OBSERVED(Activity, activity)
    OPTIONAL_OBSERVED(double, downloadProgress) // from 0 to 1; absent while nobody knows how much there is
    OPTIONAL_OBSERVED(QString, updateVersion) // of the build that is being downloaded, or waits
    Q_PROPERTY(QString currentVersion MEMBER currentVersion CONSTANT)
    Q_PROPERTY(qint64 currentBuild MEMBER currentBuild CONSTANT)
    Q_PROPERTY(bool isThisApp MEMBER isThisApp CONSTANT)
    Q_PROPERTY(bool checksItself MEMBER checksItself CONSTANT)

public:
    // The one of the program.
    static UpdateManager &shared();
    static UpdateManager *create(QQmlEngine *, QJSEngine *);
    UpdateManager(const AppBundle &bundle, const QString &version, qint64 build, bool isThisApp, bool checksItself);

    const AppBundle bundle;
    const QString currentVersion;
    const qint64 currentBuild;
    const bool isThisApp; // whether this copy updates itself at all
    const bool checksItself; // … and looks for updates unasked

    std::function<void()> quit; // ends the program
    // Goes on when nothing would be lost with the program, or the user agrees.
    std::function<void(const std::function<void()> &then)> leave = [](const std::function<void()> &then) { then(); };
    std::function<void(const QString &title, const QString &body)> tell = [](const QString &, const QString &) {};

    // Reads what an earlier run and the installer have left.
    Q_INVOKABLE void restore();
    // Deletes what a killed program or installer has left, and looks for new builds from then on. Once.
    void start();
    // Looks for a new build, and downloads it. It is busy until both are done. `isOwn` when nobody has asked for it.
    Q_INVOKABLE void check(bool isOwn);
    // Starts the installer, and ends the program.
    Q_INVOKABLE void restartToUpdate();

    // "Last looked 5 minutes ago."
    Q_INVOKABLE QString lastLooked(const QDateTime &now) const;

private:
    void restoreStagedUpdate(const UpdateStateDirectory &state);
    void tellStaged();
    void take(const std::optional<UpdateManifest> &manifest, const UpdateStateDirectory &state);
    void download(const UpdateManifest &manifest, const UpdateStateDirectory &state);
    void stage(const UpdateManifest &manifest, const QString &archive, const UpdateStateDirectory &state);
    void install();
    void launchInstaller(const UpdateStateDirectory &state);
    void conclude(const QString &result, const UpdateStateDirectory &state);
    void fail(const std::exception &error, const QString &status, const std::optional<UpdateStateDirectory> &state);
    void rest();

    bool hasStarted_ = false;
    bool isOwnLook_ = false;
    std::optional<QString> failedInstall_; // why the installer opened this run with the old build
    Errand work_; // while it is busy
    QTimer hourly_;
};
