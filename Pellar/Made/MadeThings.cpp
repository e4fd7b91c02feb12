#include "Made/MadeThings.h"

MadeThings::MadeThings(QObject *parent) : QObject(parent)
{
    connect(this, &MadeThings::changed, this, &MadeThings::update);
}

void MadeThings::setArtifacts(Artifacts *artifacts)
{
    if (artifacts_ == artifacts)
        return;
    if (artifacts_)
        artifacts_->disconnect(this);
    artifacts_ = artifacts;
    if (artifacts)
        connect(artifacts, &Artifacts::itemsChanged, this, &MadeThings::update);
    emit changed();
}

void MadeThings::update()
{
    const QList<MadeThing> things =
        listing_.creation ? listing_.things : MadeThing::of(made_, artifacts_ ? artifacts_->items() : QList<Artifact>());
    const auto chosen = std::ranges::find(things, chosen_, &MadeThing::id);
    const std::optional<MadeThing> shown = chosen == things.end() ? MadeThing::leading(things) : *chosen;
    rows_.show(things);
    set_count(things.size());
    set_place(shown ? things.indexOf(*shown) + 1 : 0);
    set_shown(shown);
}
