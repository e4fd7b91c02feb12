#pragma once

#include <QString>

// Something that the desktop tells the user, wherever they are looking.
struct DesktopNotice {
    QString title;
    QString text;
    bool hasSound = true;

    // Waits until the desktop has taken it. Fails where the desktop has no notifications.
    void show() const;
};
