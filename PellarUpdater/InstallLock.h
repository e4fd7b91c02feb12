#pragma once

#include "Platform/Descriptor.h"

#include <QString>

// Held by the one who changes the program's folder. The system takes it back however that one ends.
class InstallLock {
public:
    // Doesn't wait. See whether it `isHeld` then.
    explicit InstallLock(const QString &file);

    bool isHeld() const { return file_.isOpen(); }
    void giveBack() { file_.close(); }

    // Waits until nobody holds it. False when nobody did.
    static bool waitFor(const QString &file);

private:
    Descriptor file_;
};
