#include "Made/OpenedArtifact.h"

OpenedArtifact::OpenedArtifact(QObject *parent) : ArtifactsFollower(parent)
{
    connect(this, &OpenedArtifact::wantedChanged, this, &OpenedArtifact::take);
    connect(this, &ArtifactsFollower::changed, this, [this] {
        leave();
        if (artifacts())
            connect(artifacts(), &Artifacts::readingsChanged, this, [this] {
                if (!wanted().isEmpty()) { // it doesn't exist, or would have been taken
                    set_wanted({});
                    emit taken();
                }
            });
    });
}

void OpenedArtifact::open(const QString &id)
{
    const QVariant known = artifacts()->item(id);
    if (!known.isValid())
        return;
    set_thing(known.value<Artifact>());
    set_id(id);
    set_isOpen(true);
}

void OpenedArtifact::leave()
{
    set_isOpen(false);
    set_id({});
    take();
}

void OpenedArtifact::take()
{
    const QString id = wanted();
    if (id.isEmpty() || !artifacts() || !artifacts()->item(id).isValid())
        return;
    open(id);
    set_wanted({});
    emit taken();
}

void OpenedArtifact::update(const QList<Artifact> &known)
{
    const auto now = std::ranges::find(known, id(), &Artifact::id);
    if (now != known.end())
        set_thing(*now);
    take();
}
