#pragma once

#include "PellarUpdater/AppBundle.h"
#include "PellarUpdater/UpdateManifest.h"

#include <QDateTime>

// The folder in which the program leaves a checked build for the installer, and the installer what came of it. Each place at which the
// program is installed has its own. While "pending.json" is there, a whole build lies in "staged".
struct UpdateStateDirectory {
    QString path;

    // The one of an installed program. `make` fails when there can't be one.
    static UpdateStateDirectory of(const AppBundle &app);
    static UpdateStateDirectory make(const AppBundle &app);

    QString pendingManifest() const { return path + "/pending.json"; }
    QString stagedFolder() const { return path + "/staged"; }
    AppBundle stagedBundle() const { return {stagedFolder() + '/' + AppBundle::name}; }
    AppBundle previousBundle() const { return {path + "/Previous.app"}; }
    QString keptArchive() const { return path + "/archive.zip"; } // of a build that doesn't start here yet
    QString result() const { return path + "/result.txt"; }
    QString lastCheck() const { return path + "/last-check.txt"; }
    QString helperLog() const { return path + "/helper.log"; }
    QString installLock() const { return path + "/install.lock"; }
    // A new name for what is soon deleted again: "extract-" and something that no other has.
    QString scratch(const QString &prefix) const;

    // A build that is newer than that one, and whole.
    std::optional<UpdateManifest> stagedUpdate(qint64 thanBuild) const;
    // The folder holds an unpacked build, and becomes "staged".
    void commitStagedUpdate(const QString &folder, const UpdateManifest &manifest) const;
    void clearStagedUpdate() const;

    // Moves the build that was replaced to "Previous.app". Fails when that can't be; then it still lies where it was.
    void keepPrevious(const AppBundle &replaced) const;

    std::optional<QString> readResult() const;
    void writeResult(const QString &text) const;
    std::optional<QDateTime> lastCheckDate() const;
    void recordCheck(const QDateTime &at) const;

    // Deletes what a killed program or installer has left, here and beside the program, unless an update is being installed. A build
    // there that is older than the running one was the user's program, and is kept.
    void tidy(const AppBundle &app, qint64 runningBuild) const;
};
