#pragma once

#include "PellarUpdater/InstallLock.h"
#include "PellarUpdater/UpdateStateDirectory.h"

#include <QStringList>
#include <sys/types.h>

// Puts the staged build in the place of the installed program, once that has ended, and opens it. Whatever fails, the program that was
// there before is there again.
class UpdateInstaller {
public:
    // The whole run of the program PellarUpdater, which is given the path of the installed program and its process number. It tells what
    // it does on its standard error, and returns the exit status.
    static int run(const QStringList &arguments);

private:
    UpdateInstaller(const AppBundle &app, pid_t program);

    UpdateManifest install();
    void copyBeside();
    void recover(QString trouble);
    void rollBack();
    bool open(const QStringList &arguments = {});
    void removeOwnCopy(const QString &path) const;

    const AppBundle app_;
    const pid_t program_;
    const UpdateStateDirectory state_;
    std::optional<InstallLock> lock_;
    std::optional<AppBundle> sibling_; // the copy beside the program
    bool didSwap_ = false; // the new build is in the program's place, and the old one where the copy was
};
