/*
 * Keeps one request at a time: a newer one takes the place of one that still waits, which is
 * answered with false.
 */
#include "Shared/Summons.h"

Summons &Summons::shared()
{
    static Summons summons;
    return summons;
}

Summons *Summons::create(QQmlEngine *, QJSEngine *)
{
    QJSEngine::setObjectOwnership(&shared(), QJSEngine::CppOwnership);
    return &shared();
}

void Summons::ask(const Summon &wanted)
{
    // Exchanged before the old one is answered, so an answer that asks again finds the new request
    // in place.
    const std::optional<Summon> before = std::exchange(wanted_, wanted);
    if (before && before->answered)
        before->answered(false);
    set_asked(asked() + 1);
}
