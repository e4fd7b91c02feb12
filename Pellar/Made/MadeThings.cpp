#include "Made/MadeThings.h"

void MadeThings::update(const QList<Artifact> &known)
{
    const QList<MadeThing> things = listing_.creation ? listing_.things : MadeThing::of(made_, known);
    const auto chosen = std::ranges::find(things, chosen_, &MadeThing::id);
    const std::optional<MadeThing> shown = chosen == things.end() ? MadeThing::leading(things) : *chosen;
    rows_.show(things);
    set_count(things.size());
    set_pieces(std::ranges::count(things, true, &MadeThing::isPiece));
    set_place(shown ? things.indexOf(*shown) + 1 : 0);
    set_shown(shown);
}
