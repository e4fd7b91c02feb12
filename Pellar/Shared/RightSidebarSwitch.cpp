/*
 * The user's choice is kept per place, so a place entered again shows its sidebar as it was left.
 */
#include "Shared/RightSidebarSwitch.h"

void RightSidebarSwitch::enter(const QString &place, bool isUsual)
{
    if (place_ == place && isUsual_ == isUsual)
        return;
    place_ = place;
    isUsual_ = isUsual;
    emit changed();
}

void RightSidebarSwitch::leave()
{
    enter({}, false);
}

void RightSidebarSwitch::toggle()
{
    if (!hasPlace())
        return;
    // Worked out before the hiding is lifted: a sidebar hidden with all columns counts as not
    // shown, so switching shows it.
    chosen_[place_] = !isShown();
    set_isHiddenWithAll(false);
    emit changed();
}
