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
    wanted_ = wanted;
    set_asked(asked() + 1);
}
