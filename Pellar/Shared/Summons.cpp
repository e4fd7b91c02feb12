#include "Shared/Summons.h"

Summons &Summons::shared()
{
    static Summons summons;
    return summons;
}

void Summons::ask(const Summon &wanted)
{
    wanted_ = wanted;
    set_asked(asked() + 1);
}
