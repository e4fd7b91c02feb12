/*
 * Keeps isReduced the opposite of the desktop's animation switch, from its first answer on.
 */
#include "Themes/Motion.h"

#include "Themes/DesktopSetting.h"

Motion::Motion(QDBusConnection bus)
{
    auto *animations = new DesktopSetting(bus, "enable-animations", this);
    connect(animations, &DesktopSetting::told, this, [this](bool areOn) { set_isReduced(!areOn); });
}
